import type { LogLevel } from '../logging/logger'
import { type LogEntry, webDatabase } from './web-database'

const LOGS_KEY = 'parlane-app-logs'
const MAX_LOG_ENTRIES = 1000
const MAX_LOG_AGE_DAYS = 30
const FLUSH_AFTER_MS = 1000
const DAY_MS = 24 * 60 * 60 * 1000

/** The log of a plain browser: its latest lines, which people can save as a file. Losing some never fails anybody. */
export class WebLogger {
  private waiting: LogEntry[] = []
  private timer: ReturnType<typeof setTimeout> | undefined

  /** Drops what is too old. */
  async init(): Promise<void> {
    const oldest = describeTime(new Date(Date.now() - MAX_LOG_AGE_DAYS * DAY_MS))
    await this.change(entries => entries.filter(({ timestamp }) => timestamp > oldest))
  }

  log(level: LogLevel, message: string): void {
    console.log(`APP_LOG: [${level}] ${message}`)
    this.waiting.push({ timestamp: describeTime(new Date()), level: level.toUpperCase(), message })
    this.timer ??= setTimeout(() => void this.flushNow(), FLUSH_AFTER_MS)
  }

  async flushNow(): Promise<void> {
    clearTimeout(this.timer)
    this.timer = undefined
    const added = this.waiting
    this.waiting = []
    if (added.length === 0) return
    try {
      await this.change(entries => [...entries, ...added])
    } catch (error) {
      console.error('Failed to save logs:', error)
    }
  }

  async exportLogs(): Promise<string> {
    await this.flushNow()
    try {
      const entries = (await (await webDatabase.open()).get('logs', LOGS_KEY)) ?? []
      return entries.map(({ timestamp, level, message }) => `[${timestamp}] [${level}] ${message}`).join('\n')
    } catch {
      return '' // as when there is none
    }
  }

  async clear(): Promise<void> {
    this.waiting = []
    await this.change(() => [])
  }

  /** In one transaction, as another tab may write as well. */
  private async change(run: (entries: LogEntry[]) => LogEntry[]): Promise<void> {
    const { store, done } = (await webDatabase.open()).transaction('logs', 'readwrite')
    const entries = (await store.get(LOGS_KEY)) ?? []
    await Promise.all([store.put(run(entries).slice(-MAX_LOG_ENTRIES), LOGS_KEY), done])
  }
}

export const webLogger = new WebLogger()

/** As "2026-09-30 14:05:09.007", in local time. */
function describeTime(time: Date): string {
  const local = new Date(time.getTime() - time.getTimezoneOffset() * 60_000)
  return local.toISOString().slice(0, -1).replace('T', ' ')
}
