// Searches folders with ripgrep, within limits that keep a search cheap and its result small.
import { once } from 'node:events'
import { stat } from 'node:fs/promises'
import { isAbsolute, relative, resolve, sep } from 'node:path'
import { StringDecoder } from 'node:string_decoder'
import { getErrorMessage } from '../../../shared/errors/error-status'
import { SEARCH_MAX_MATCHES_PER_FILE, SEARCH_MAX_RESULTS } from '../../../shared/files/search-limits'
import { startProcessTree } from '../end-process-tree'

const SEARCH_MAX_FILE_SIZE = '5M'
const SEARCH_MAX_COLUMNS = 2000
const SEARCH_TIMEOUT_MS = 5000
const STDERR_LIMIT_BYTES = 65_536
const SEARCH_EXCLUDE_DIRS = [
  'node_modules',
  '.git',
  'dist',
  'out',
  'build',
  '.next',
  '.cache',
  'coverage',
  'vendor',
  'target',
]

export interface SearchRequest {
  root: string
  pattern: string
  /** Otherwise the pattern is plain text. */
  regex?: boolean
  /** A glob that files must match. */
  include?: string
  /** Folders that are left out, by their whole paths. */
  closed?: readonly string[]
}

export interface RipgrepRunOptions {
  /** Makes another command of it, such as one that runs confined, with what that one reads from its input. */
  prepareCommand?(command: string[]): Promise<{ command: string[]; input?: string; env?: NodeJS.ProcessEnv }>
  timeoutMs?: number
  signal?: AbortSignal
}

export type SearchResult = { success: true; content: string } | { success: false; error: string }

/** One line for each match: path below the root, line number, text. */
export async function runRipgrepSearch(request: SearchRequest, options: RipgrepRunOptions = {}): Promise<SearchResult> {
  const root = resolve(request.root)
  try {
    if (!(await stat(root)).isDirectory()) throw new Error(`Not a folder: ${root}`)
    const { rgPath } = await import('@vscode/ripgrep')
    const command = [rgPath, ...buildRipgrepArgs(request)]
    const prepared = (await options.prepareCommand?.(command)) ?? { command }
    return await collectLines(root, prepared, options)
  } catch (error) {
    return { success: false, error: getErrorMessage(error) }
  }
}

function buildRipgrepArgs({ root, pattern, regex, include, closed = [] }: SearchRequest): string[] {
  return [
    ...['--no-config', '--hidden', '--no-ignore', '--threads', '1'],
    ...['--line-number', '--with-filename', '--no-heading', '--color', 'never', '--path-separator', '/'],
    ...['--max-count', String(SEARCH_MAX_MATCHES_PER_FILE), '--max-filesize', SEARCH_MAX_FILE_SIZE],
    ...['--max-columns', String(SEARCH_MAX_COLUMNS), '--max-columns-preview'],
    ...(regex ? [] : ['--fixed-strings']),
    ...(include ? ['--glob', include] : []),
    ...exclusions,
    ...closed.flatMap(folder => excludeFolder(resolve(root), folder)),
    ...['--regexp', pattern, '--', '.'],
  ]
}

/** Nothing where the folder is not below the root. */
function excludeFolder(root: string, folder: string): string[] {
  const way = relative(root, folder)
  if (!way || way.startsWith('..') || isAbsolute(way)) return []
  const literally = way.replace(/[*?[\]{}]/g, '[$&]').replaceAll(sep, '/')
  return ['--glob', `!/${literally}`]
}

const exclusions = SEARCH_EXCLUDE_DIRS.flatMap(name => ['--glob', `!**/${name}/**`])

async function collectLines(
  root: string,
  { command, input = '', env }: { command: string[]; input?: string; env?: NodeJS.ProcessEnv },
  { timeoutMs = SEARCH_TIMEOUT_MS, signal }: RipgrepRunOptions,
): Promise<SearchResult> {
  signal?.throwIfAborted()
  const tree = startProcessTree(command, { cwd: root, env, grace: 1000 })
  const { root: child } = tree
  await once(child, 'spawn')
  const ended = Promise.all([once(child, 'exit'), once(child.stdout, 'close'), once(child.stderr, 'close')])
  const stop = () => void tree.end()
  signal?.addEventListener('abort', stop)
  if (signal?.aborted) stop()
  let timedOut = false
  const timer = setTimeout(() => {
    timedOut = true
    stop()
  }, timeoutMs)

  child.stdin.on('error', () => {}) // it may end before it has read everything
  child.stdin.end(input)
  const lines: string[] = []
  const decoder = new StringDecoder('utf8')
  let unfinished = ''
  const take = (line: string) => void (line && lines.push(line.replace(/^\.\//, '')))
  child.stdout.on('data', (chunk: Buffer) => {
    if (lines.length >= SEARCH_MAX_RESULTS) return
    const pieces = (unfinished + decoder.write(chunk)).split('\n')
    unfinished = pieces.pop() ?? ''
    pieces.forEach(take)
    if (lines.length >= SEARCH_MAX_RESULTS) stop()
  })
  const problems: Buffer[] = []
  let problemBytes = 0
  child.stderr.on('data', (chunk: Buffer) => {
    if (problemBytes < STDERR_LIMIT_BYTES) problems.push(chunk.subarray(0, STDERR_LIMIT_BYTES - problemBytes))
    problemBytes += chunk.length
  })

  const [[code]] = (await ended) as [[number | null], unknown, unknown]
  clearTimeout(timer)
  signal?.removeEventListener('abort', stop)
  signal?.throwIfAborted()
  take(unfinished)
  const found = lines.slice(0, SEARCH_MAX_RESULTS)
  if (timedOut) found.push('... [search stopped after time limit]')
  // It ends with 1 when it found nothing, and with 2 when it could not read one of many folders.
  if (found.length || code === 0 || code === 1) return { success: true, content: found.join('\n') }
  const error = Buffer.concat(problems).toString().trim() || `ripgrep exited with code ${code ?? 1}`
  return { success: false, error }
}
