// Lets a model work on files: those of its chat's room unasked, those of the user once they have allowed each change.
import type { TextEdit } from '../../../../shared/files/tool-requests'
import type { SandboxFileFailure } from '../../../../shared/sandbox/requests'
import type { FileMutationApprovalStats } from '../../../../shared/session/message'
import { SOUL_VIRTUAL_PATH } from '../../../../shared/settings/session-settings'
import { trackEvent } from '../../../platform/analytics/track-event'
import { platform } from '../../../platform/desktop/platform'
import { editSoulVirtualFile, isSoulVirtualPath, writeSoulVirtualFile } from '../../memory/soul-file'
import type { SandboxProvider } from '../../sandbox/sandbox-provider'
import {
  findWritablePlace,
  isAbsolutePath,
  nameWholePath,
  resolveToolPath,
  shouldUseSandbox,
  type ToolPathContext,
} from '../../sandbox/tool-paths'
import { mayFollowOthers, requestFileMutationApproval } from '../approval/request-approval'
import { contentOrErrorText, toTextModelOutput } from '../output/model-output'
import type { ToolCallContext, ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'
import { buildEditStats, buildWriteStats } from './change-stats'
import { type EditFileInput, validateEditInput } from './edit-input'
import { formatEditFileOutput, formatSearchFilesOutput, formatWriteFileOutput } from './file-output'
import { editTemporaryFile, writeTemporaryFile } from './temporary-files'

/**
 * The whole object also serves as the context for the path helpers. The provider and ensureSandbox
 * belong together: with either one missing, nothing can be done in the room.
 */
export interface FilesystemToolsOptions extends ToolPathContext {
  sessionId: string
  /** Makes the chat's room ready, with its attachments. */
  ensureSandbox?: () => Promise<{ success: boolean; error?: string }>
  /** Nobody is asked before a file of the user is changed. */
  hasFullAccess: boolean
}

/**
 * The schema requires just path and query. The other two are passed on as undefined when the model
 * leaves them out.
 */
interface SearchInput {
  path: string
  query: string
  regex?: boolean
  include?: string
}

interface WriteInput {
  file_path: string
  content: string
}

/**
 * Only file_path is required, because the schema admits both forms of an edit. That one form is
 * complete is checked by validateEditInput when the tool runs, and a filled edits array wins when
 * both are given.
 */
const editFileInputSchema = toolInput<EditFileInput>(
  {
    file_path: { type: 'string', description: 'File path to edit' },
    old_text: { type: 'string', description: 'Legacy single edit: exact text to replace; must be unique' },
    new_text: { type: 'string', description: 'Legacy single edit: replacement text' },
    edits: {
      type: 'array',
      description: 'Multiple exact search-and-replace edits to apply atomically in order',
      minItems: 1,
      items: {
        type: 'object',
        properties: {
          old_text: {
            type: 'string',
            description: 'Exact text to replace; must be unique within the current file content',
          },
          new_text: { type: 'string', description: 'Replacement text' },
        },
        required: ['old_text', 'new_text'],
        additionalProperties: false,
      },
    },
  },
  ['file_path'],
  'Provide either edits for one or more replacements, or legacy old_text and new_text for a single replacement.',
)

/**
 * One ModelFiles does the work for all four tools. Its methods return objects, and toModelOutput
 * makes the text for the model from them, so a field renamed there has to be renamed in the
 * formatters too.
 */
export function buildFilesystemTools(options: FilesystemToolsOptions): ToolGroup {
  const files = new ModelFiles(options)
  // create_download is mentioned only when there is a provider, here as well as in the group's
  // description.
  const delivery = options.provider
    ? ' Writing a sandbox file does not deliver it to the user; create_download does.'
    : ''
  return {
    description: describeFilesystem(options),
    tools: {
      list_files: {
        description:
          "List files in a directory. Relative paths resolve in the session sandbox; absolute paths read the user's file system.",
        inputSchema: toolInput<{ path: string }>({ path: { type: 'string', description: 'Directory path to list' } }, [
          'path',
        ]),
        // Listing and searching get no call context, since they never ask for approval.
        execute: ({ path }: { path: string }) => files.list(path),
        toModelOutput: toTextModelOutput(contentOrErrorText, { emptyFallback: 'Directory is empty.' }),
      },
      search_files: {
        description:
          "Search file contents. Relative paths search the session sandbox; absolute paths search the user's file system. The query is matched literally by default. Heavy folders (installed dependencies, the git folder, build output) are skipped and results are capped for speed.",
        inputSchema: toolInput<SearchInput>(
          {
            path: { type: 'string', description: 'Directory path to search' },
            query: { type: 'string', description: 'Text or pattern to search for' },
            regex: {
              type: 'boolean',
              description:
                "Treat the query as a regular expression in ripgrep's syntax. Look-around and backreferences are not supported.",
              default: false,
            },
            include: { type: 'string', description: 'File-name filter, as a glob pattern such as "*.ts"' },
          },
          ['path', 'query'],
        ),
        execute: (input: SearchInput) => files.search(input),
        toModelOutput: toTextModelOutput(formatSearchFilesOutput, { emptyFallback: 'No matches found.' }),
      },
      write_file: {
        description: `Write a file. Relative sandbox paths are written directly. Absolute user paths need user approval unless Full Access is enabled.${delivery}`,
        inputSchema: toolInput<WriteInput>(
          {
            file_path: { type: 'string', description: 'File path to write' },
            content: { type: 'string', description: 'Full file content' },
          },
          ['file_path', 'content'],
        ),
        execute: (input: WriteInput, context: ToolCallContext) => files.write(input, context),
        toModelOutput: toTextModelOutput(formatWriteFileOutput),
      },
      edit_file: {
        description:
          'Edit a file with one or more exact search-and-replace edits. Prefer edits for several changes in one call. Each old_text must be unique at the time it is applied. Relative sandbox paths are edited directly. Absolute user paths need user approval unless Full Access is enabled.',
        inputSchema: editFileInputSchema,
        execute: (input: EditFileInput, context: ToolCallContext) => files.edit(input, context),
        toModelOutput: toTextModelOutput(formatEditFileOutput),
      },
    },
  }
}

/**
 * The success flag tells the two forms apart, so the fields of a reply can be read only after it
 * was checked.
 */
type Reply<Fields = unknown> = ({ success: true } & Fields) | SandboxFileFailure

/** A change of one file, in each of the places where it may lie. */
interface Change {
  tool: 'write_file' | 'edit_file'
  title: string
  /**
   * A function, so that the texts are compared only when there is a question to show. A change in
   * the room or with full access never pays for it.
   */
  countLines(): FileMutationApprovalStats
  /**
   * Runs only after enterRoom has made the room ready; the same holds for the temporary folder.
   */
  inRoom(provider: SandboxProvider): Promise<Reply>
  inTemporaryFolder(provider: SandboxProvider): Promise<Reply>
  /**
   * Runs without any check of its own: change must have settled the approval before it calls this.
   */
  onHost(sessionId: string): Promise<Reply>
}

const NO_ROOM = 'Relative paths require an active session sandbox'

/**
 * Each public method resolves the path and describes its work once for every place; read or change
 * then picks the place and runs just one of the callbacks. Failures travel as replies and end as
 * objects with an error, while a pause for the user is thrown and has to pass through uncaught.
 */
class ModelFiles {
  constructor(private readonly options: FilesystemToolsOptions) {}

  async list(given: string) {
    // Resolved first, because the choice of the place and the request itself must see the same
    // path.
    const dirPath = await resolveToolPath(given)
    return toContent(
      await this.read(
        dirPath,
        provider => provider.listFiles(dirPath),
        sessionId => platform.fsList({ dirPath, sessionId }),
      ),
    )
  }

  async search({ path: given, query: pattern, regex, include }: SearchInput) {
    const dirPath = await resolveToolPath(given)
    // Both places get the same terms, so a search means the same in the room and on the host.
    const wanted = { pattern, regex, include }
    return toContent(
      await this.read(
        dirPath,
        provider => provider.search({ path: dirPath, ...wanted }),
        sessionId => platform.fsSearch({ dirPath, ...wanted, sessionId }),
      ),
    )
  }

  async write({ file_path: given, content }: WriteInput, context: ToolCallContext) {
    // Checked on the path as given, before it is resolved, because the virtual path names stored
    // text and no file on disk.
    if (isSoulVirtualPath(given)) {
      // Has to finish before the write: when the user must be asked, it throws and nothing is
      // stored.
      const isUnread = await this.allowSoul(context, 'Write file', () => buildWriteStats(content))
      return writeSoulVirtualFile(content, isUnread)
    }
    // The title, the choice of the place and the write all use this one value, so people agree to
    // the very path that is written.
    const filePath = await resolveToolPath(given)
    const written = await this.change(filePath, context, {
      tool: 'write_file',
      title: `Write file: ${filePath}`,
      countLines: () => buildWriteStats(content),
      inRoom: provider => provider.writeFile(filePath, content),
      inTemporaryFolder: provider => writeTemporaryFile(provider, filePath, content),
      onHost: sessionId => platform.fsWrite({ filePath, content, sessionId }),
    })
    // The model gets the whole path back: "notes.md" may come back as "/rooms/chat/notes.md",
    // which shows it where a relative path has led.
    return written.success ? { success: true, file_path: await this.nameWholePath(filePath) } : toError(written)
  }

  async edit(input: EditFileInput, context: ToolCallContext) {
    // Incomplete input is returned as an error before anything else happens, so nobody is asked
    // about an edit that could not be made.
    const wanted = validateEditInput(input)
    if ('error' in wanted) return wanted
    // The places take the edits under other field names. The order is kept, since each edit
    // applies to the text that the one before has left.
    const edits = wanted.map(({ old_text, new_text }): TextEdit => ({ search: old_text, replace: new_text }))
    if (isSoulVirtualPath(input.file_path)) {
      // The lines are counted from the edits in the model's form, which is what buildEditStats
      // takes.
      const isUnread = await this.allowSoul(context, 'Edit file', () => buildEditStats(wanted))
      return editSoulVirtualFile(edits, isUnread)
    }
    const filePath = await resolveToolPath(input.file_path)
    const edited = await this.change(filePath, context, {
      tool: 'edit_file',
      title: `Edit file: ${filePath}`,
      countLines: () => buildEditStats(wanted),
      inRoom: provider => provider.editFile(filePath, edits),
      inTemporaryFolder: provider => editTemporaryFile(provider, filePath, edits),
      onHost: sessionId => platform.fsEdit({ filePath, edits, sessionId }),
    })
    if (!edited.success) return toError(edited)
    // Reports the number of edits asked for. That holds because a failed edit has already returned
    // above as an error for the whole call.
    return { success: true, file_path: await this.nameWholePath(filePath), edits: edits.length }
  }

  private readonly nameWholePath = (path: string) => nameWholePath(this.options, path)

  private async read<Fields>(
    path: string,
    inRoom: (provider: SandboxProvider) => Promise<Reply<Fields>>,
    onHost: (sessionId: string) => Promise<Reply<Fields>>,
  ): Promise<Reply<Fields>> {
    // The room comes first, as some absolute paths belong to it too. Of the rest, absolute paths
    // go to the host without a question, and a relative path has nowhere to lead.
    if (await shouldUseSandbox(this.options, path)) return this.enterRoom(inRoom)
    return isAbsolutePath(path) ? onHost(this.options.sessionId) : { success: false, error: NO_ROOM }
  }

  /**
   * The order matters: places that need no question come first, then relative paths fail, then the
   * user is asked, and only then is the host touched.
   */
  private async change(path: string, context: ToolCallContext, change: Change): Promise<Reply> {
    const place = await findWritablePlace(this.options, path)
    // findWritablePlace gives "room", the temporary folder or nothing. Nothing means that the file
    // is the user's own.
    if (place) return this.enterRoom(place === 'room' ? change.inRoom : change.inTemporaryFolder)
    if (!isAbsolutePath(path)) return { success: false, error: NO_ROOM }
    // Full access skips the lookup of the target as well as the question, since the target is
    // needed only for the title.
    if (!this.options.hasFullAccess) {
      // The path may be a link. A target that can't be determined ends the call here, before
      // anyone is asked.
      const target = await platform.fsFindTarget({ filePath: path, sessionId: this.options.sessionId })
      if (!target.success) return target
      // For a link the title reads like "Write file: /repository/notes → /other/place"; otherwise
      // it stays as it was. The approval is tied to this title, so a link that leads elsewhere by
      // the time the call goes on brings a new question.
      const title = target.elsewhere === null ? change.title : `${change.title} → ${target.elsewhere}`
      // Throws a pause unless the context holds an approval for this title, so the lines below run
      // only once the user has agreed.
      requestFileMutationApproval(context, title, change.countLines)
    }
    // Without approval this point is reached only with full access, as the request above would
    // have thrown otherwise.
    if (!context.approved) trackEvent('agent_mode_full_access_bypass', change.tool)
    return change.onHost(this.options.sessionId)
  }

  /** What stands there speaks in every later chat. Gives whether others may have had it written, and nobody was asked. */
  private async allowSoul(
    context: ToolCallContext,
    action: string,
    countLines: () => FileMutationApprovalStats,
  ): Promise<boolean> {
    const { hasFullAccess, sessionId } = this.options
    // When the chat can't have followed others, the change goes ahead without a question and does
    // not count as unread.
    if (!(await mayFollowOthers(sessionId))) return false
    // With full access nobody is asked, so the text counts as unread unless this call was approved
    // earlier.
    if (hasFullAccess) return !context.approved
    // The title uses the fixed path and not the model's spelling of it, so the approval still
    // matches if capitals or spaces differ.
    requestFileMutationApproval(context, `${action}: ${SOUL_VIRTUAL_PATH}`, countLines)
    // Reached only after the user has agreed, so the text has been seen.
    return false
  }

  /**
   * Makes the room ready before each use and never calls the callback when that fails. Without
   * ensureSandbox, ready is undefined and the general message is returned; a failed setup gives
   * its own error if it has one.
   */
  private async enterRoom<Fields>(use: (provider: SandboxProvider) => Promise<Reply<Fields>>): Promise<Reply<Fields>> {
    const { provider, ensureSandbox } = this.options
    const ready = await ensureSandbox?.()
    if (!provider || !ready?.success) return { success: false, error: ready?.error ?? 'Sandbox is not available' }
    return use(provider)
  }
}

/**
 * Drops the success flag: the model's side gets either content or an error.
 */
const toContent = (reply: Reply<{ content: string }>) => (reply.success ? { content: reply.content } : toError(reply))

/**
 * The code is left out when there is none, so that the result has no undefined key.
 */
const toError = ({ error, errorCode }: SandboxFileFailure) => ({ error, ...(errorCode && { errorCode }) })

const PREFER_ROOM = 'Prefer them.'
/**
 * Takes the place of PREFER_ROOM as soon as the user has selected a folder, since a relative path
 * would then put project files into the room.
 */
const PREFER_PROJECT =
  'They do not lead into the directories that the user selected: name what belongs there, such as source files of a project, by its whole path.'

/**
 * The text follows the options: an absent or empty list of folders selects PREFER_ROOM, and the
 * line about downloads appears only when there is a provider.
 */
const describeFilesystem = ({ provider, userWorkingDirectories = [] }: ToolPathContext) => `
## Filesystem
- Use write_file, edit_file, list_files and search_files as the primary way to create and modify files, in preference to writing files through code execution.
- Relative paths resolve in the session sandbox working directory and can be written or edited without confirmation. ${userWorkingDirectories.length ? PREFER_PROJECT : PREFER_ROOM}
- Phantom home paths such as "/home/user" or "/root" do not exist.
- Absolute paths reach the user's real file system. Read, list or search them only when the user provided or clearly requested them.
- Writing or editing an absolute user path needs approval unless it is inside a bound working directory or Full Access is enabled.
- Do not attempt destructive operations. There is no file deletion.
- Keep tool results small: write large outputs to a file, and return its path with a short summary.
${
  provider
    ? '- Writing a sandbox file does not give the user access to it; create_download does. Never present sandbox paths ("sandbox:", "/mnt/data/" or raw paths) as download links.\n'
    : ''
}`
