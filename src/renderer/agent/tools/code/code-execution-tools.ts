// Tools over the closed room of a chat: run a snippet, read a file, hand one over.
import { getErrorMessage } from '../../../../shared/errors/error-status'
import { chooseLines } from '../../../../shared/files/text-lines'
import type { ExecCodeRequest } from '../../../../shared/sandbox/requests'
import type { SandboxSeedAttachment } from '../../../../shared/sandbox-attachment-paths'
import { UserExecApprovalPausedError } from '../../../core/pauses/approvals'
import { platform } from '../../../platform/desktop/platform'
import { isSoulVirtualPath, readSoulVirtualFile } from '../../memory/soul-file'
import type { SandboxProvider } from '../../sandbox/sandbox-provider'
import { isAbsolutePath, isInsideChatRoom, resolveToolPath } from '../../sandbox/tool-paths'
import { keepFirstLines, normalizedTimeout, truncateOutput } from '../output/bounds'
import { formatDownloadOutput, toTextModelOutput } from '../output/model-output'
import type { ToolCallContext, ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'
import type { ChatTexts } from '../uploads/chat-texts'
import { withStop } from '../with-stop'
import { formatCodeExecutionOutput, formatReadFileOutput } from './code-output'
import { CODE_EXECUTION_DESCRIPTION } from './describe-code-execution'
import { createRoomPreparation, type RoomReply } from './prepare-room'

export interface CodeExecutionOptions {
  /**
   * Names the room when it is prepared, when a run is killed and when a file outside it is read.
   */
  sessionId: string
  provider: SandboxProvider
  /** Those of the chat. */
  files: readonly SandboxSeedAttachment[]
  /** Those of its tool results that are read by their keys. */
  texts: ChatTexts
  /** Each snippet waits for the user. */
  asksFirst: boolean
}

/** With what other tools need that work in the same room. */
export interface CodeExecutionTools extends ToolGroup {
  /**
   * A failure comes as a reply with success false and an error, so callers have to look at success
   * before they use the room. Calls that start together share one preparation.
   */
  ensureSandbox(): Promise<RoomReply>
}

interface ExecuteInput {
  code: string
  language?: ExecCodeRequest['language']
  /**
   * In milliseconds. execute puts it through normalizedTimeout before the provider sees it.
   */
  timeout?: number
}

interface ReadInput {
  file_path: string
  offset?: number
  /**
   * read hands offset and limit on as they came, undefined included, so whoever reads the page has
   * to cope with missing ones.
   */
  limit?: number
}

interface DownloadInput {
  file_path: string
  display_name: string
}

export function buildCodeExecutionTools(options: CodeExecutionOptions): CodeExecutionTools {
  // One room for the whole group: its tools share one preparation, and so does whoever takes
  // ensureSandbox from the result.
  const room = new ChatRoom(options)
  return {
    ensureSandbox: room.ensureSandbox,
    description: CODE_EXECUTION_DESCRIPTION,
    tools: {
      read_file: {
        description:
          'Read a file of the sandbox working directory, or an absolute user path when explicitly provided. For document files (PDF, DOCX and the like) read the extracted-text path instead of the document itself. Output is truncated to fit the context; use offset to continue.',
        inputSchema: toolInput<ReadInput>(
          {
            file_path: {
              type: 'string',
              description:
                "A path in the sandbox working directory, an absolute path of the user's file system, or the fullResultFileKey of a shortened tool result",
            },
            offset: { type: 'integer', minimum: 1, default: 1, description: 'First line to read, from 1 on' },
            limit: { type: 'integer', minimum: 1, maximum: 2000, default: 500, description: 'How many lines to read' },
          },
          ['file_path'],
        ),
        execute: (input: ReadInput) => room.read(input),
        toModelOutput: toTextModelOutput(formatReadFileOutput, { emptyFallback: 'File is empty.' }),
      },
      code_execution: {
        description:
          'Run short Node.js, PowerShell (Windows) or Bash code in a sandbox, for lightweight file processing, data analysis, calculations, simple HTML/SVG/Canvas charts and file conversion. Prefer built-ins and shell tools. Avoid installing packages or creating projects unless the user explicitly asks and the task cannot be done otherwise. Create or modify files with write_file or edit_file rather than through code. Use relative paths, which resolve to the working directory, and not "/home/user". Generated files become downloadable through create_download.',
        inputSchema: toolInput<ExecuteInput>(
          {
            code: { type: 'string', description: 'The code to run' },
            language: {
              type: 'string',
              enum: ['node', 'powershell', 'bash'],
              default: 'node',
              description:
                'Node.js for cross-platform processing, PowerShell for native Windows commands, Bash for POSIX-specific scripts',
            },
            timeout: { type: 'number', description: 'Timeout in ms (default: 120000)' },
          },
          ['code'],
        ),
        execute: (input: ExecuteInput, context: ToolCallContext) => room.execute(input, context),
        toModelOutput: toTextModelOutput(formatCodeExecutionOutput),
      },
      create_download: {
        description:
          'Persist a sandbox-generated file to durable storage and mark it downloadable; the app renders a download card. This is the only way to deliver a file: writing a file does not make it accessible. Use it after creating a file by any means. The file must be inside the sandbox (the working directory, or on macOS and Linux a sandbox-writable temporary folder such as "/tmp"). On failure it returns an error; write the file inside the sandbox and try again. Never present sandbox paths as download links in the reply.',
        inputSchema: toolInput<DownloadInput>(
          {
            file_path: { type: 'string', description: 'Path of the file in the sandbox' },
            display_name: { type: 'string', description: 'The label of the download button' },
          },
          ['file_path', 'display_name'],
        ),
        execute: (input: DownloadInput) => room.offer(input),
        toModelOutput: toTextModelOutput(formatDownloadOutput),
      },
    },
  }
}

/**
 * Does the work behind the three tools. Expected failures are returned as values with an error
 * text, which the toModelOutput of each tool turns into something the model can act on; a needed
 * approval is thrown instead.
 */
class ChatRoom {
  /**
   * A field that holds a function, not a method, so it can be handed out by itself without losing
   * its this.
   */
  readonly ensureSandbox: () => Promise<RoomReply>

  constructor(private readonly options: CodeExecutionOptions) {
    this.ensureSandbox = createRoomPreparation(options.provider, options.sessionId, options.files)
  }

  async execute({ code, language = 'node', timeout }: ExecuteInput, context: ToolCallContext) {
    const { toolCallId, abortSignal, approved, approvalPreview } = context
    // This text is both what the user is shown and what an approval is compared with. It holds
    // language and code but not the timeout, so another timeout needs no new approval.
    const command = `${language} (legacy code_execution):\n${code}`
    // Being approved is not enough: the preview must equal this very command. Approval for "ls()"
    // doesn't let "rm()" run. The check stands before the preparation, so a waiting snippet has
    // not touched the room.
    if (this.options.asksFirst && !(approved && approvalPreview === command))
      throw new UserExecApprovalPausedError({ toolCallId, command })
    const wait = normalizedTimeout(timeout)
    const ready = await this.ensureSandbox()
    // Shaped like a failed run, so the formatter for runs can show it without a case of its own.
    if (!ready.success) return { stdout: '', stderr: ready.error, exitCode: 1 }
    // The stop may have come while the room was being prepared. Without this check the snippet
    // would still be started.
    if (abortSignal?.aborted) return { stdout: '', stderr: '', exitCode: 130, cancelled: true }
    const { provider, sessionId } = this.options
    // The run and the kill carry the same toolCallId, which ties the stop to this snippet and not
    // to another one in the same chat.
    const result = await withStop(
      abortSignal,
      () => platform.sandboxKill({ sessionId, toolCallId }),
      () => provider.exec({ code, language, timeout: wait, toolCallId }),
    )
    // Read again after the run, since the stop may have come meanwhile. A script that ended with 0
    // is then still reported as 130 and cancelled, along with the output it had written.
    const cancelled = abortSignal?.aborted === true
    return {
      stdout: truncateOutput(result.stdout),
      stderr: truncateOutput(result.stderr),
      exitCode: cancelled ? 130 : result.exitCode,
      ...(result.errorCode && { errorCode: result.errorCode }),
      ...(cancelled && { cancelled }),
    }
  }

  /**
   * Tries the sources in a fixed order: the virtual soul file, a stored tool result, a file
   * outside the room, a file inside it. The room is prepared for the last of these alone, so the
   * others work even when it can't be made.
   */
  async read({ file_path: given, offset, limit }: ReadInput) {
    if (isSoulVirtualPath(given)) return readSoulVirtualFile()
    const { provider, sessionId, texts } = this.options
    // Must precede resolveToolPath, which would treat the key as a path.
    if (texts.isResult(given)) return readResult(texts, given, { offset, limit })
    const filePath = await resolveToolPath(given)
    // An absolute path may still point into the room, as /rooms/chat/notes.md does in the tests;
    // it then goes through the provider like a relative one.
    if (isAbsolutePath(filePath) && !(await isInsideChatRoom(this.options, filePath))) {
      const workingDirectories = provider.getExtraWritableDirs()
      const page = await platform.fsRead({ filePath, offset, limit, sessionId, workingDirectories })
      return page.success ? describePage(filePath, page) : { error: page.error || `File not found: ${filePath}` }
    }
    const ready = await this.ensureSandbox()
    if (!ready.success) return { error: ready.error }
    const page = await provider.readFileOut(filePath, { offset, limit })
    if (page.success) return describePage(filePath, page)
    const { error, errorCode } = page
    return { error: error || `File not found: ${filePath}`, ...(errorCode && { errorCode }) }
  }

  async offer({ file_path: given, display_name }: DownloadInput) {
    const ready = await this.ensureSandbox()
    if (!ready.success) return { error: ready.error }
    const { provider } = this.options
    // A rejection of persistArtifact becomes a value with success false, so both kinds of failure
    // end in the same branch below.
    const kept = await provider.persistArtifact(await resolveToolPath(given)).catch(describeError)
    // On success the path told is the one of the kept copy, not the one that was asked for.
    return kept.success
      ? { downloadable: true, file_path: kept.artifactPath, display_name, provider_type: provider.type }
      : { error: kept.error || NOT_OFFERED }
  }
}

/**
 * Serves a stored result as if it were a file, with its key in place of the path.
 */
async function readResult(texts: ChatTexts, key: string, wanted: Omit<ReadInput, 'file_path'>) {
  const { startLine, limit } = chooseLines(wanted)
  // Lines count from 1 for the model and from 0 for readPage. Offset 2 with limit 1 asks for index
  // 1, gets one line, and gives endLine 2 + 1 - 1 = 2.
  const page = await texts.readPage(key, startLine - 1, limit)
  if (!page) return { error: `File not found: ${key}` }
  const endLine = startLine + page.lines.length - 1
  return describePage(key, { content: page.lines.join('\n'), startLine, endLine, totalLines: page.totalLines })
}

const NOT_OFFERED =
  'Failed to prepare file for download. Make sure the file was written inside the sandbox working directory.'

/**
 * The literal false lets the type checker tell this value from a successful one by success alone.
 */
const describeError = (error: unknown) => ({
  success: false as const,
  error: getErrorMessage(error),
})

/**
 * One stretch of a text. Lines count from 1, and endLine is the last line included.
 */
interface Page {
  content: string
  startLine: number
  endLine: number
  totalLines: number
}

/**
 * Brings pages from all three readers into one shape and shortens them where needed, so that the
 * offset in the hint continues exactly where the content ends.
 */
function describePage(filePath: string, { startLine, totalLines, ...page }: Page) {
  if (totalLines === 0) return { file_path: filePath, content: '', totalLines }
  if (startLine > totalLines) return { error: `Offset ${startLine} is beyond end of file (${totalLines} lines total)` }
  const content = keepFirstLines(page.content)
  const endLine = content === page.content ? page.endLine : startLine + content.split('\n').length - 1
  const hint = `[Showing lines ${startLine}-${endLine} of ${totalLines}. Use offset=${endLine + 1} to continue.]`
  return {
    file_path: filePath,
    content,
    startLine,
    endLine,
    totalLines,
    ...(endLine < totalLines && { hint }),
  }
}
