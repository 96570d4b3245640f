// What the file tools of a model do in its chat's room. Reading and searching run confined, as commands do; what is
// written goes through the main process, which judges each path first.
import { lstat, realpath } from 'node:fs/promises'
import { resolve } from 'node:path'
import { editText, listEdits } from '../../shared/files/edit-text'
import type { FsReply, ReadLines } from '../../shared/files/tool-requests'
import type {
  EditFileRequest,
  ExecCodeResult,
  FindFilesRequest,
  ListFolderRequest,
  ReadBytesRequest,
  ReadPageRequest,
  SandboxFileFailure,
  SearchFilesRequest,
  WriteFileRequest,
} from '../../shared/sandbox/requests'
import { shellQuote } from '../commands/interpreters/scripts'
import { headTruncate } from '../commands/output/truncate'
import {
  type RipgrepRunOptions,
  runRipgrepFileList,
  runRipgrepSearch,
  type SearchResult,
} from '../commands/search/ripgrep'
import { formatTooLargeFileRead, readOpenFileBounded } from '../files/bounded-read'
import { decodeUtf8Text } from '../files/utf8-text'
import { execCode } from './execute-code'
import { createChatSecrets, listClosedFolders } from './other-chats'
import { withFileOfRoom } from './read-from-room'
import { buildSandboxReadScript } from './read-page-script'
import type { Sandbox } from './sandbox'
import { isInside, normalizeWindowsShellPath } from './write-grants'
import { writeIntoRoom } from './write-into-room'
import { validateSessionWritePath } from './write-paths'

const READ_DEFAULT_LINES = 500
const READ_MAX_LINES = 2000
const MAX_LINE_LENGTH = 2000
const LIST_MAX_ENTRIES = 200
const SCRIPT_TIMEOUT_MS = 10_000

type Reply<Fields = unknown> = ({ success: true } & Fields) | SandboxFileFailure

// Reading

export async function readFile(sandbox: Sandbox, request: ReadPageRequest): Promise<Reply<ReadLines>> {
  const { filePath, sessionId } = request
  const startLine = Math.max(1, Math.floor(request.offset ?? 1))
  const limit = Math.min(Math.max(1, Math.floor(request.limit ?? READ_DEFAULT_LINES)), READ_MAX_LINES)
  await checkPlace(sandbox, filePath, sessionId)
  const code = buildSandboxReadScript({ filePath, startLine, limit, maxLineLength: MAX_LINE_LENGTH })
  const result = await execCode(sandbox, { code, language: 'node', sessionId, timeout: SCRIPT_TIMEOUT_MS })
  return result.exitCode === 0
    ? { success: true, ...(JSON.parse(result.stdout) as ReadLines) }
    : describeFailure(result)
}

export async function listDir(sandbox: Sandbox, request: ListFolderRequest): Promise<Reply<{ content: string }>> {
  const { dirPath, sessionId } = request
  await checkPlace(sandbox, dirPath, sessionId)
  const code = buildListScript(dirPath)
  const result = await execCode(sandbox, { code, language: 'node', sessionId, timeout: SCRIPT_TIMEOUT_MS })
  return result.exitCode === 0 ? { success: true, content: headTruncate(result.stdout) } : describeFailure(result)
}

/** Where a path leads. Fails for what belongs to the program or to another chat: on Windows nothing else holds scripts back. */
async function checkPlace(sandbox: Sandbox, path: string, sessionId: string | undefined): Promise<string> {
  const place = resolve(sandbox.requireSession(sessionId).workingDirectory, normalizeWindowsShellPath(path))
  return createChatSecrets(sandbox.folders.userData, sessionId).resolve(place)
}

const buildListScript = (dirPath: string) => `const fs = require('node:fs')
const folder = ${JSON.stringify(dirPath)}
try {
  const entries = fs.readdirSync(folder, { withFileTypes: true })
  const rows = entries.slice(0, ${LIST_MAX_ENTRIES}).map(entry => {
    const kind = entry.isDirectory() ? 'dir' : entry.isFile() ? 'file' : 'other'
    let size = 0
    try { size = fs.statSync(require('node:path').join(folder, entry.name)).size } catch {}
    return kind + '\\t' + size + '\\t' + entry.name
  })
  const more = entries.length - rows.length
  process.stdout.write([...rows, ...(more > 0 ? ['... ' + more + ' more entries'] : [])].join('\\n'))
} catch (error) {
  process.stderr.write(error.message)
  process.exitCode = 1
}
`

function describeFailure({ stderr, stdout, exitCode, errorCode }: ExecCodeResult): SandboxFileFailure {
  return { success: false, error: stderr || stdout || `Exit code ${exitCode}`, ...(errorCode && { errorCode }) }
}

// Searching

export function searchFiles(sandbox: Sandbox, request: SearchFilesRequest): Promise<SearchResult> {
  const { dirPath, sessionId, ...search } = request
  const closed = listClosedFolders(sandbox.folders.userData)
  return searchConfined(sandbox, sessionId, dirPath, (place, options) =>
    runRipgrepSearch({ ...search, closed, root: place }, options),
  )
}

export function findFiles(sandbox: Sandbox, request: FindFilesRequest): Promise<SearchResult> {
  const { dirPath, pattern, sessionId } = request
  return searchConfined(sandbox, sessionId, dirPath, (_, options, room) =>
    runRipgrepFileList({ root: room, path: dirPath, pattern }, options),
  )
}

async function searchConfined(
  sandbox: Sandbox,
  sessionId: string | undefined,
  dirPath: string | undefined,
  search: (place: string, options: RipgrepRunOptions, room: string) => Promise<SearchResult>,
): Promise<SearchResult> {
  const session = sandbox.getSession(sessionId)
  if (!session) return NOT_INITIALIZED
  const place = await checkPlace(sandbox, dirPath ?? '.', sessionId)
  const prepareCommand = async (command: string[]) =>
    process.platform === 'win32'
      ? { command }
      : { command: await session.shell.getCommand(), input: `exec ${command.map(shellQuote).join(' ')}\n` }
  return session.run(undefined, signal => search(place, { prepareCommand, signal }, session.workingDirectory))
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
  return changeFile(sandbox, request, async target => {
    const read = await withFileOfRoom(
      target,
      place => place === target,
      file => readOpenFileBounded(file),
    )
    if (!read.success) throw new Error('Path is not a file')
    return editText(decodeUtf8Text(read.bytes), wanted)
  })
}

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
  const text = await getText(allowed.canonicalTarget)
  await writeIntoRoom(session, allowed.canonicalTarget, text)
  return { success: true }
}

// Bytes, for pictures and previews

export async function readSandboxFileBytes(
  sandbox: Sandbox,
  { filePath, maxBytes }: ReadBytesRequest,
): Promise<FsReply<{ bytes: Uint8Array }>> {
  if ((await lstat(filePath)).isSymbolicLink()) return refuse('symlinks not allowed')
  const place = await realpath(filePath)
  const roots = sandbox.getSandboxAllowedRoots()
  const mayRead = (path: string) => roots.some(root => isInside(root, path))
  if (!mayRead(place)) return refuse('path outside sandbox directory')
  const read = await withFileOfRoom(place, mayRead, file => readOpenFileBounded(file, maxBytes))
  if (read.success) return read
  return read.reason === 'too-large'
    ? { success: false, error: formatTooLargeFileRead(read, 'File') }
    : refuse('path is not a regular file')
}

const refuse = (reason: string) => ({ success: false, error: `Access denied: ${reason}` }) as const
