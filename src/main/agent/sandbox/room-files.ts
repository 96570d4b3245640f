// What the file tools of a model do in its chat's room. Each path is judged first, as it leads at this moment. Only
// searching runs confined, as commands do: it looks at many files, which a command may change meanwhile.
import { lstat, realpath } from 'node:fs/promises'
import { resolve } from 'node:path'
import { editText, listEdits } from '../../../shared/files/edit-text'
import { chooseLines } from '../../../shared/files/text-lines'
import type { FsReply, ReadLines } from '../../../shared/files/tool-requests'
import type {
  EditFileRequest,
  ListFolderRequest,
  ReadBytesRequest,
  ReadPageRequest,
  SandboxFileFailure,
  SearchFilesRequest,
  WriteFileRequest,
} from '../../../shared/sandbox/requests'
import { shellQuote } from '../../commands/interpreters/scripts'
import { headTruncate } from '../../commands/output/truncate'
import { runRipgrepSearch, type SearchResult } from '../../commands/search/ripgrep'
import { FS_EDIT_MAX_BYTES, formatTooLargeFileRead, readOpenFileBounded } from '../../documents/files/bounded-read'
import { changeInTurn } from '../../documents/files/change-in-turn'
import { listFolder } from '../../documents/files/list-folder'
import { decodeUtf8Text } from '../../documents/files/utf8-text'
import { NOT_A_FILE, withOpenFile } from '../../documents/files/with-open-file'
import { createReadingSecrets, listClosedPlaces } from './other-chats'
import { withFileOfRoom } from './read-from-room'
import { readPage } from './read-page'
import type { Sandbox } from './sandbox'
import type { SandboxSession } from './sandbox-session'
import { isInside, normalizeWindowsShellPath } from './write-grants'
import { writeIntoRoom } from './write-into-room'
import { validateSessionWritePath } from './write-paths'

/**
 * In milliseconds, for one page.
 */
const READ_TIME_LIMIT = 10_000

/**
 * Failures come in two ways: returned in this form, or thrown. Callers must expect both; the
 * service turns thrown ones into the same form.
 */
type Reply<Fields = unknown> = ({ success: true } & Fields) | SandboxFileFailure

// Reading

export async function readFile(sandbox: Sandbox, request: ReadPageRequest): Promise<Reply<ReadLines>> {
  const { filePath, sessionId } = request
  const { secrets, place } = await findReadable(sandbox, filePath, sessionId)
  return withOpenFile(place, async file => {
    // Judges the opened file itself, since the path may lead elsewhere by now. It has to stay
    // ahead of the reading, or content would be taken before it is judged.
    await secrets.check(file, place)
    if (!(await file.stat()).isFile()) throw new Error(NOT_A_FILE)
    const page = await readPage(file, chooseLines(request), AbortSignal.timeout(READ_TIME_LIMIT))
    return { success: true, ...page }
  })
}

export async function listDir(sandbox: Sandbox, request: ListFolderRequest): Promise<Reply<{ content: string }>> {
  const { dirPath, sessionId } = request
  const { secrets, place } = await findReadable(sandbox, dirPath, sessionId)
  // `listFolder` gets the same check, so that what it opens is judged as well, not just the path
  // found before.
  return { success: true, content: headTruncate(await listFolder(place, secrets.check)) }
}

/** Where a path leads, and who judges what is opened there. Fails for what this chat may not read. */
async function findReadable(sandbox: Sandbox, path: string, sessionId: string | undefined) {
  const session = sandbox.requireSession(sessionId)
  const secrets = createReadingSecrets(sandbox.folders.userData, sessionId, listChosen(session))
  // A relative path starts at the working folder, an absolute one replaces it.
  // `../other/tides.txt` thus becomes a path in the neighbouring room, which `resolve` of the
  // secrets refuses.
  return { secrets, place: await secrets.resolve(resolve(session.workingDirectory, normalizeWindowsShellPath(path))) }
}

/**
 * Folders that people granted for writing are open for reading too, even where they lie among the
 * user's keys.
 */
const listChosen = ({ room }: SandboxSession) => room.userWriteGrants.map(({ canonicalRoot }) => canonicalRoot)

// Searching

export async function searchFiles(sandbox: Sandbox, request: SearchFilesRequest): Promise<SearchResult> {
  const { dirPath, sessionId, ...search } = request
  const session = sandbox.getSession(sessionId)
  if (!session) return NOT_INITIALIZED
  // Except on Windows, ripgrep isn't started directly: the session's shell starts and reads the
  // command from its input. `exec` puts ripgrep in the shell's place, so its exit code is the one
  // that comes back. Quoting keeps a pattern such as `$(ls)` plain text.
  const prepareCommand = async (command: string[]) =>
    process.platform === 'win32'
      ? { command }
      : { command: await session.shell.getCommand(), input: `exec ${command.map(shellQuote).join(' ')}\n` }
  // The path is judged inside `run`, just before the search and not when the request arrives.
  return session.run(undefined, async signal => {
    const { place } = await findReadable(sandbox, dirPath ?? '.', sessionId)
    // The root may be allowed and still hold closed places further down, as a folder around the
    // program's own does. So ripgrep is told which ones to leave out.
    const closed = await listClosedPlaces(sandbox.folders.userData, listChosen(session))
    return runRipgrepSearch({ ...search, closed, root: place }, { prepareCommand, signal })
  })
}

const NOT_INITIALIZED = { success: false, error: 'Sandbox not initialized' } as const

// Writing

export async function writeFile(sandbox: Sandbox, request: WriteFileRequest): Promise<Reply> {
  return changeFile(sandbox, request, () => request.content)
}

/** All edits are made, or none. */
export async function editFile(sandbox: Sandbox, request: EditFileRequest): Promise<Reply> {
  const wanted = listEdits(request)
  if (wanted.length === 0) return { success: false, error: 'No edits provided' }
  // This runs within the file's turn, so it reads what the edit before it has written. If
  // `editText` throws at any edit, no text is returned and nothing gets written.
  return changeFile(sandbox, request, async target => {
    // Accepts the file only at the very place that was judged for writing; if the path leads
    // elsewhere by now, it isn't read.
    const read = await withFileOfRoom(
      target,
      place => place === target,
      file => readOpenFileBounded(file, FS_EDIT_MAX_BYTES),
    )
    if (!read.success) throw new Error(read.reason === 'too-large' ? formatTooLargeFileRead(read, 'File') : NOT_A_FILE)
    return editText(decodeUtf8Text(read.bytes), wanted)
  })
}

/**
 * Judges the path, then writes in turn. `getText` gets the real target and is called late, so that
 * a text made from the file's present content isn't outdated. An unknown session or a refused path
 * is returned as an answer; what fails later is thrown.
 */
async function changeFile(
  sandbox: Sandbox,
  { filePath, sessionId }: { filePath: string; sessionId?: string },
  getText: (target: string) => string | Promise<string>,
): Promise<Reply> {
  const session = sandbox.getSession(sessionId)
  if (!session) return NOT_INITIALIZED
  const target = resolve(session.workingDirectory, normalizeWindowsShellPath(filePath))
  const allowed = await validateSessionWritePath(session.room, target)
  if (!allowed.valid) return { success: false, error: allowed.error }
  const path = allowed.canonicalTarget
  // Turns go by the real path, so an edit through a link waits for one through the file's own
  // name. Getting the text outside the turn would let two edits start from the same content and
  // lose one.
  const write = () => changeInTurn(path, async () => writeIntoRoom(session, path, await getText(path)))
  if (process.platform === 'win32') {
    await write()
    return { success: true }
  }
  // Two checks surround the write. Places that are closed already are refused before it. But a
  // file can also complete a repository, as `HEAD` does beside `objects` and `refs`; the guard
  // then mends what this brought about, and the answer is a failure although the file was written.
  const { mended } = await session.shell.guard(async ({ denyWrite }) => {
    if (denyWrite.some(closed => isInside(closed, path))) throw new Error(STARTS_PROGRAMS)
    await write()
  })
  return mended.length ? { success: false, error: STARTS_PROGRAMS } : { success: true }
}

const STARTS_PROGRAMS = 'Write access denied: git would start programs by this file, outside the sandbox'

// Bytes, for pictures and previews

export async function readSandboxFileBytes(
  sandbox: Sandbox,
  { filePath, maxBytes }: ReadBytesRequest,
): Promise<FsReply<{ bytes: Uint8Array }>> {
  // `lstat` looks at the last part of the path only; links further up are followed by `realpath`,
  // whose result is then held against the roots.
  if ((await lstat(filePath)).isSymbolicLink()) return refuse('symlinks not allowed')
  const place = await realpath(filePath)
  const roots = sandbox.getSandboxAllowedRoots()
  const mayRead = (path: string) => roots.some(root => isInside(root, path))
  if (!mayRead(place)) return refuse('path outside sandbox directory')
  // `mayRead` is asked again for the file that is opened, because the path may have changed since
  // the check above.
  const read = await withFileOfRoom(place, mayRead, file => readOpenFileBounded(file, maxBytes))
  if (read.success) return read
  return read.reason === 'too-large'
    ? { success: false, error: formatTooLargeFileRead(read, 'File') }
    : refuse('path is not a regular file')
}

const refuse = (reason: string) => ({ success: false, error: `Access denied: ${reason}` }) as const
