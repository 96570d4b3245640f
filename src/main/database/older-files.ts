import type { Database } from './databases'

/** Adds the columns that a table of an earlier version lacks. */
export async function addMissingColumns(database: Database, table: string, columns: Record<string, string>) {
  const { rows } = await database.execute(`PRAGMA table_info(${table})`)
  const known = new Set(rows.map(({ name }) => name))
  const missing = Object.entries(columns).filter(([name]) => !known.has(name))
  await database.batch(missing.map(([name, type]) => ({ sql: `ALTER TABLE ${table} ADD COLUMN ${name} ${type}` })))
}
