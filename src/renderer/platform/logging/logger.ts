import { atom, getDefaultStore } from 'jotai'

export type LogLevel = 'info' | 'warn' | 'error'

export interface Logger {
  log(level: LogLevel, ...values: unknown[]): void
  info(...values: unknown[]): void
  warn(...values: unknown[]): void
  error(...values: unknown[]): void
  /** Reaches the console only. */
  debug(...values: unknown[]): void
}

/** Takes the finished lines, as the platform's `appLog` does. */
export type LogSink = (level: LogLevel, message: string) => Promise<void>

/** What has been logged since the page began to load; the start-up page shows it. */
export const initLogAtom = atom<readonly string[]>([])

let sink: LogSink | undefined
let starting = true

/** Loggers are cheap: each module keeps its own. */
export function getLogger(id: string): Logger {
  function log(level: LogLevel, ...values: unknown[]): void {
    const message = values.map(describe).join(' ')
    if (starting)
      getDefaultStore().set(initLogAtom, lines => [...lines, `[${timeOfDay(new Date())}][${id}] ${message}`])
    void hand(level, message)
  }
  return {
    log,
    info: (...values) => log('info', ...values),
    warn: (...values) => log('warn', ...values),
    error: (...values) => log('error', ...values),
    debug: (...values) => console.debug('debug', ...values),
  }
}

/** The platform writes the log and logs itself, so it hands in its part when it is there. */
export function setLogSink(next: LogSink | undefined): void {
  sink = next
}

/** From here on nobody can see the start-up list: later lines would only fill the memory. */
export function endStartupLog(): void {
  starting = false
  getDefaultStore().set(initLogAtom, [])
}

async function hand(level: LogLevel, message: string): Promise<void> {
  try {
    await sink?.(level, message)
  } catch (error) {
    console.error('Failed to send log to main process', error)
  }
}

function describe(value: unknown): string {
  if (typeof value === 'string') return value
  if (typeof value !== 'object' || value === null) return String(value)
  const record = value instanceof Error ? { name: value.name, message: value.message, stack: value.stack } : value
  try {
    return JSON.stringify(record) ?? String(value)
  } catch {
    // A circular record has no JSON text.
    return plainText(value)
  }
}

function plainText(value: object): string {
  try {
    return String(value)
  } catch {
    return Object.prototype.toString.call(value)
  }
}

function timeOfDay(time: Date): string {
  const two = (number: number) => String(number).padStart(2, '0')
  const milliseconds = String(time.getMilliseconds()).padStart(3, '0')
  return `${two(time.getHours())}:${two(time.getMinutes())}:${two(time.getSeconds())}.${milliseconds}`
}
