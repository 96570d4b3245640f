// All lines of the main process, and those that the page hands over, end up in one file.
import { format } from 'node:util'
import { sanitizeText } from '../../shared/crash-reports/sanitize'
import { cutText } from '../../shared/cut-text'
import { getParlaneQaTaskId } from '../environment/qa-run-mode'
import { LogFile } from './log-file'

type Level = 'debug' | 'info' | 'warn' | 'error'
export type Logger = Record<Level, (message: unknown, ...values: unknown[]) => void>

const MAX_LINE_LENGTH = 100_000

const taskId = getParlaneQaTaskId()
const prefix = taskId ? `[QA:${taskId}] ` : ''

let file: LogFile | null = null
/** Lines written before the file was open. */
let waiting: string[] = []

/** A logger whose lines carry the name, such as "store-node". */
export function getLogger(logId: string): Logger {
  return createLogger(logId)
}

/** The logger of the start-up code and of the page's lines. */
export const log: Logger = createLogger(null)

/**
 * From now on lines go to this file, those written before first. Until then they only show on the console, and so they
 * do where the file can't be made.
 */
export function openLog(path: string): void {
  // The terminal may be closed before the program ends.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})
  try {
    file = new LogFile(path)
    for (const line of waiting) file.append(line)
    waiting = []
  } catch (error) {
    console.error("Can't write the log:", error)
  }
}

/** Writes a line of the page, given as JSON text of a record with `level` and `message`. */
export function writePageLine(json: string): void {
  const { level, message } = JSON.parse(json) as { level?: unknown; message?: unknown }
  log[level === 'error' ? 'error' : 'info'](`APP_LOG: ${message}`)
}

/** For worker threads: their lines go to the main thread, which writes them with `writeLine`. */
export function handLinesTo(take: typeof writeLine): void {
  write = take
}

/** The whole text of the current log file, or "". */
export function exportLogs(): string {
  try {
    return file?.read() ?? ''
  } catch (error) {
    log.error('Failed to export logs:', error)
    return ''
  }
}

export function clearLogs(): void {
  try {
    file?.clear()
  } catch (error) {
    log.error('Failed to clear logs:', error)
  }
}

function createLogger(logId: string | null): Logger {
  const at =
    (level: Level) =>
    (message: unknown, ...values: unknown[]) => {
      write(logId, level, textOf([message, ...values]))
    }
  return { debug: at('debug'), info: at('info'), warn: at('warn'), error: at('error') }
}

let write = writeLine

export function writeLine(logId: string | null, level: Level, text: string): void {
  const now = new Date()
  const date = [now.getFullYear(), two(now.getMonth() + 1), two(now.getDate())].join('-')
  const time = `${two(now.getHours())}:${two(now.getMinutes())}:${two(now.getSeconds())}.${String(now.getMilliseconds()).padStart(3, '0')}`
  console[level](`${prefix}${time} › ${logId ? `[${logId}] › ` : ''}${text}`)

  const line = `${prefix}[${date} ${time}] [${level}] ${logId ? `[${logId}] ` : ''}${text}`
  if (!file) {
    if (waiting.length < 1000) waiting.push(line)
    return
  }
  try {
    file.append(line)
  } catch (error) {
    console.error("Can't write the log:", error) // a full disk must not stop the program
  }
}

/** Errors tell their stack only: their other fields may hold whole requests. */
function textOf(values: unknown[]): string {
  const text = format(...values.map(value => (value instanceof Error ? stackOf(value) : value)))
  const short = text.length > MAX_LINE_LENGTH ? `${cutText(text, MAX_LINE_LENGTH)} … (shortened)` : text
  return sanitizeText(short)
}

function stackOf({ name, message, stack = `${name}: ${message}`, cause }: Error): string {
  if (!(cause instanceof Error)) return stack
  return `${stack}\n  caused by ${cause.stack ?? cause.message}`
}

const two = (number: number) => String(number).padStart(2, '0')
