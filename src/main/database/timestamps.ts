import { getLogger } from '../logging/logger'

/** In milliseconds. The database writes times as text, such as "2026-01-31 17:05:00" in UTC. */
export function parseSQLiteTimestamp(text: string): number {
  const time = Date.parse(`${text.replace(' ', 'T')}Z`)
  if (Number.isFinite(time)) return time
  getLogger('databases').error(`Failed to parse SQLite timestamp: ${text}`)
  return Date.now()
}
