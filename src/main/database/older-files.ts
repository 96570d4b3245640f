import { readdir } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { Database } from './databases'

/** Adds the columns that a table of an earlier version lacks. */
export async function addMissingColumns(database: Database, table: string, columns: Record<string, string>) {
  const { rows } = await database.execute(`PRAGMA table_info(${table})`)
  const known = new Set(rows.map(({ name }) => name))
  const missing = Object.entries(columns).filter(([name]) => !known.has(name))
  await database.batch(missing.map(([name, type]) => ({ sql: `ALTER TABLE ${table} ADD COLUMN ${name} ${type}` })))
}

/** What was put aside of the database with this path because it was damaged, the latest last. */
export async function findDamagedFiles(path: string): Promise<string[]> {
  const names = await readdir(dirname(path)).catch(() => []) // nothing was ever stored
  const isDamaged = (name: string) => name.startsWith(`${basename(path)}-damaged-`) && !/-(wal|shm)$/.test(name)
  return names
    .filter(isDamaged)
    .sort()
    .map(name => join(dirname(path), name))
}

/**
 * For a new table whose rows are named elsewhere, too. When the last file was damaged or has gone, chats go on naming what
 * it held: no row may get the id of an old one, or they would find what belongs to others.
 */
export async function skipOldIds(database: Database, table: string): Promise<void> {
  await database.execute(
    `INSERT INTO sqlite_sequence (name, seq)
     SELECT ?, unixepoch() WHERE NOT EXISTS (SELECT 1 FROM sqlite_sequence WHERE name = ?)`,
    [table, table],
  )
}
