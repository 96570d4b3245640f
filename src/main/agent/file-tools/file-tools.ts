// What the file tools of a model do on this machine. The page asks people before anything is written.
import type { FileHandle } from 'node:fs/promises'
import { homedir } from 'node:os'
import { z } from 'zod'
import { getErrorMessage } from '../../../shared/errors/error-status'
import { editText, listEdits } from '../../../shared/files/edit-text'
import {
  EditRequestSchema,
  type FindTargetRequest,
  FindTargetRequestSchema,
  type FsReply,
  ListRequestSchema,
  ReadImageRequestSchema,
  type ReadLines,
  ReadRequestSchema,
  SearchRequestSchema,
  WriteRequestSchema,
} from '../../../shared/files/tool-requests'
import { runRipgrepSearch } from '../../commands/search/ripgrep'
import { FS_EDIT_MAX_BYTES, formatTooLargeFileRead, readOpenFileBounded } from '../../documents/files/bounded-read'
import { changeInTurn } from '../../documents/files/change-in-turn'
import { listFolder } from '../../documents/files/list-folder'
import type { ProgramSecrets } from '../../documents/files/program-secrets'
import { replaceText } from '../../documents/files/replace-text'
import { decodeUtf8Text } from '../../documents/files/utf8-text'
import { NOT_A_FILE, withOpenFile } from '../../documents/files/with-open-file'
import { checked } from '../../door/door'
import type { Service, ServiceParts } from '../../door/services'
import { createChatSecrets, createReadingSecrets, listClosedPlaces } from '../sandbox/other-chats'
import { getSandboxFolders } from '../sandbox/sandbox-folders'
import { withoutPlaces } from '../sandbox/without-places'
import { getSafeUserWriteGrants, isInside, safeRealpathSync } from '../sandbox/write-grants'
import { readLines } from './read-lines'
import { loadWorkspaceInstructions } from './workspace-instructions'

/**
 * 20 × 1024 × 1024 is 20,971,520 bytes. A larger image fails as a whole, so no reader gets one
 * that was cut off.
 */
export const VIEW_IMAGE_MAX_READ_BYTES = 20 * 1024 * 1024
/** Some files of the system never end. */
const READ_TIME_LIMIT = 30_000

/**
 * One FileTools serves these channels, so they share nothing but the folder of user data. Only a
 * search takes the signal of its page, so it can stop when that page is gone. The instructions of
 * a workspace take neither user data nor a chat.
 */
export function createFileToolService({ userData }: ServiceParts): Service {
  const tools = new FileTools(userData)
  return {
    name: 'File tools',
    answers: {
      'fs:read': checked(ReadRequestSchema, (_, request) => tools.read(request)),
      'fs:read-image': checked(ReadImageRequestSchema, (_, request) => tools.readImage(request)),
      'fs:list': checked(ListRequestSchema, (_, request) => tools.list(request)),
      'fs:search': checked(SearchRequestSchema, ({ pageGone }, request) => tools.search(request, pageGone)),
      'fs:find-target': checked(FindTargetRequestSchema, (_, request) => tools.findTarget(request)),
      'fs:write': checked(WriteRequestSchema, (_, request) => tools.write(request)),
      'fs:edit': checked(EditRequestSchema, (_, request) => tools.edit(request)),
      'workspace:read-instructions': checked(z.array(z.string()), (_, paths) => loadWorkspaceInstructions(paths)),
    },
  }
}

/**
 * What is left of a request to read once the path and the range are taken out. It settles which
 * places are open to the chat.
 */
type Chat = Pick<z.output<typeof ReadRequestSchema>, 'sessionId' | 'workingDirectories'>

export class FileTools {
  constructor(private readonly userData: string) {}

  read({ filePath, offset, limit, ...chat }: z.output<typeof ReadRequestSchema>): Promise<FsReply<ReadLines>> {
    return answer(() =>
      this.open(filePath, this.createSecrets(chat), async file => {
        // Asked of the open handle, not of the path, so the answer holds for the very file that is
        // read next. A folder or a pipe fails here, before any byte is read.
        if (!(await file.stat()).isFile()) throw new Error(NOT_A_FILE)
        // The clock starts once the file is open and checked. When it runs out the stream fails,
        // and the page gets an error rather than the lines found so far.
        return readLines(file, { offset, limit }, AbortSignal.timeout(READ_TIME_LIMIT))
      }),
    )
  }

  readImage({ filePath, ...chat }: z.output<typeof ReadImageRequestSchema>): Promise<FsReply<{ bytes: Uint8Array }>> {
    return answer(async () => ({
      bytes: await this.readBytes(filePath, this.createSecrets(chat), VIEW_IMAGE_MAX_READ_BYTES, 'Image file'),
    }))
  }

  /**
   * Folders chosen for the chat count only if they pass as write grants, and then by their
   * canonical root. Without any, the list is empty and the chat's own rules remain.
   */
  private createSecrets({ sessionId, workingDirectories = [] }: Chat): ProgramSecrets {
    const chosen = getSafeUserWriteGrants(workingDirectories).map(({ canonicalRoot }) => canonicalRoot)
    return createReadingSecrets(this.userData, sessionId, chosen)
  }

  search(
    { dirPath, sessionId, ...wanted }: z.output<typeof SearchRequestSchema>,
    signal?: AbortSignal,
  ): Promise<FsReply<{ content: string }>> {
    return answer(async () => {
      // Resolved first, since the closed places below are compared with this root and ripgrep
      // starts from it.
      const root = await createReadingSecrets(this.userData, sessionId).resolve(dirPath)
      const closed = await listClosedPlaces(this.userData)
      // Hiding a place that holds the root would hide the root as well. With the root
      // /data/chats/a, the closed place /data/chats drops out of this list, while /data/keys stays
      // in it. The search itself still gets the full list.
      const hidden = closed.filter(place => !isInside(place, root)) // it may begin in the chat's own folder
      const found = await runRipgrepSearch(
        { ...wanted, root, closed },
        {
          signal,
          // Runs before ripgrep starts and wraps its command, so the hidden places are kept from
          // the process itself and not just from its results.
          prepareCommand: async command => ({
            command: await withoutPlaces(command, hidden, getSandboxFolders(this.userData)),
          }),
        },
      )
      // A failed search comes back as a value. Thrown here, it takes the same way to the page as
      // any other error.
      if (!found.success) throw new Error(found.error)
      return { content: found.content }
    })
  }

  list({ dirPath, sessionId }: z.output<typeof ListRequestSchema>): Promise<FsReply<{ content: string }>> {
    return answer(async () => {
      const secrets = createReadingSecrets(this.userData, sessionId)
      // The check is handed over as a bare function, so it must work without its object.
      return { content: await listFolder(await secrets.resolve(dirPath), secrets.check) }
    })
  }

  /** Links of a repository may lead anywhere, and people decide by what they read. */
  findTarget({ filePath, sessionId }: FindTargetRequest): Promise<FsReply<{ elsewhere: string | null }>> {
    return answer(async () => {
      // The same kind of secrets as for write and edit, so the place told to people is resolved as
      // it will be for the change.
      const place = await createChatSecrets(this.userData, sessionId).resolve(filePath)
      // If /home/me is a link to /data/me, then /home/me/a.txt resolves to /data/me/a.txt. The
      // second spelling below matches that, so a linked home alone isn't reported as elsewhere.
      const home = homedir()
      // Some systems keep the homes of people behind a link.
      const said = isInside(home, filePath) ? filePath.replace(home, safeRealpathSync(home)) : filePath
      // Null means that the path leads where it says. Otherwise the page gets the real place to
      // show.
      return { elsewhere: [filePath, said].some(path => isSamePath(path, place)) ? null : place }
    })
  }

  write({ filePath, content, sessionId }: z.output<typeof WriteRequestSchema>): Promise<FsReply> {
    const secrets = createChatSecrets(this.userData, sessionId)
    return answer(() => this.change(filePath, secrets, path => replaceText(path, content, secrets.check)))
  }

  edit({ filePath, sessionId, ...request }: z.output<typeof EditRequestSchema>): Promise<FsReply> {
    const secrets = createChatSecrets(this.userData, sessionId)
    const wanted = listEdits(request)
    return answer(async () => {
      // Thrown before the path is resolved, so a request without edits neither waits for its turn
      // nor touches the file.
      if (wanted.length === 0) throw new Error('No edits provided')
      // Reading and writing share one turn. If the text were read before it, two edits of one file
      // could start from the same text, and the later one would undo the earlier.
      await this.change(filePath, secrets, async path => {
        const text = decodeUtf8Text(await this.readBytes(path, secrets, FS_EDIT_MAX_BYTES, 'File'))
        await replaceText(path, editText(text, wanted), secrets.check)
      })
    })
  }

  private async readBytes(
    filePath: string,
    secrets: ProgramSecrets,
    maxBytes: number,
    label: string,
  ): Promise<Uint8Array> {
    const read = await this.open(filePath, secrets, file => readOpenFileBounded(file, maxBytes))
    if (read.success) return read.bytes
    // Only a file over the limit gets a message with its size and label. Any other reason is told
    // as not being a file.
    throw new Error(read.reason === 'too-large' ? formatTooLargeFileRead(read, label) : NOT_A_FILE)
  }

  private open<Result>(
    filePath: string,
    secrets: ProgramSecrets,
    use: (file: FileHandle) => Promise<Result>,
  ): Promise<Result> {
    return withOpenFile(filePath, async file => {
      // The check gets the handle as well as the path, and has to pass before anything is done
      // with the file. If it rejects, `use` never runs.
      await secrets.check(file, filePath)
      return use(file)
    })
  }

  /** Changes of one file wait for each other, whatever links lead to it. */
  private async change(filePath: string, secrets: ProgramSecrets, run: (path: string) => Promise<void>): Promise<void> {
    // The resolved path is both the key of the turn and the path that `run` gets. Going back to
    // `filePath` in there could follow a link that has changed since.
    const path = await secrets.resolve(filePath)
    await changeInTurn(path, () => run(path))
  }
}

/**
 * The order counts: only the first path may be spelled with slashes, the second has to be resolved
 * already. On Windows C:/Work/A.txt equals c:\work\a.txt, elsewhere each character must match.
 */
const isSamePath = (one: string, other: string) =>
  process.platform === 'win32' ? one.replaceAll('/', '\\').toLowerCase() === other.toLowerCase() : one === other

/**
 * Turns whatever is thrown in `run` into a reply with its message, which is why the tools simply
 * throw. The fields of a result stand beside `success`; a change returns nothing, and spreading
 * that adds nothing.
 */
async function answer<Fields>(run: () => Promise<Fields>): Promise<FsReply<Fields>> {
  try {
    return { success: true, ...(await run()) }
  } catch (error) {
    return { success: false, error: getErrorMessage(error) }
  }
}
