/*
 * Opens one IndexedDB database with two stores, one of texts and one of lists of log lines.
 */
import type { DBSchema } from 'idb'
import { DatabaseConnection } from '../databases/database-connection'

export interface LogEntry {
  /** Local time. */
  timestamp: string
  level: string
  message: string
}

interface WebSchema extends DBSchema {
  blobs: { key: string; value: string }
  logs: { key: string; value: LogEntry[] }
}

export const WEB_DATABASE = 'parlane-web'

/** What the main process keeps in files elsewhere. */
export const webDatabase = new DatabaseConnection<WebSchema>({
  name: WEB_DATABASE,
  version: 1,
  upgrade: database => {
    // Neither store has a key path, so whoever puts a value must name its key.
    database.createObjectStore('blobs')
    database.createObjectStore('logs')
  },
})
