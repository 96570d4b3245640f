import type { DBSchema, IDBPDatabase } from 'idb'

/** JSON text for each key. */
export interface ValueSchema extends DBSchema {
  values: { key: string; value: string }
}
export type ValueDatabase = IDBPDatabase<ValueSchema>

export const VALUE_DATABASE_VERSION = 1

export function createValueStore(database: ValueDatabase): void {
  database.createObjectStore('values')
}
