import { isEqual } from 'es-toolkit'
import type { DBSchema, IDBPDatabase, IDBPObjectStore, IDBPTransaction } from 'idb'
import type { SessionMetaPage, SessionMetaRecord } from '../../../shared/session/session'
import { DatabaseConnection } from './database-connection'
import type { OrderedRecords } from './ordered-records'
import { SessionList } from './session-list'
import { explainStorageError, finishWrites } from './storage-errors'

export const DEFAULT_PAGE_SIZE = 50

interface Schema extends DBSchema {
  records: {
    key: string
    value: SessionMetaRecord
    indexes: { sortOrder: number; createdAt: number; archivedAt: number; starredSortOrder: IDBValidKey }
  }
}

type RecordStore = IDBPObjectStore<Schema, ['records'], 'records', 'readwrite'>

/**
 * The chat list on disk. The page is its only writer, so it reads all records once and answers from memory, where
 * a change appears when it is stored.
 */
export class IndexedDBSessionMetaStorage {
  private readonly connection: DatabaseConnection<Schema>
  private loading: Promise<SessionList> | undefined

  constructor(name = 'parlane-session-meta') {
    this.connection = new DatabaseConnection<Schema>({
      name,
      upgrade,
      onLost: () => {
        this.loading = undefined
      },
    })
  }

  async initialize(): Promise<void> {
    await this.load()
  }

  async create(record: SessionMetaRecord): Promise<void> {
    const { list } = await this.write(store => store.add(record))
    list.put(record)
  }

  /** Replaces records with the same id. */
  async createMany(records: readonly SessionMetaRecord[]): Promise<void> {
    if (records.length === 0) return
    const { list } = await this.write(store => Promise.all(records.map(async record => store.put(record))))
    for (const record of records) list.put(record)
  }

  /** Puts these records in the place of all others, or fails and changes nothing. */
  async replaceAll(records: readonly SessionMetaRecord[]): Promise<void> {
    await this.changeAll(() => records)
  }

  /** Puts what the function makes of all records in their place. Nothing can be written in between. */
  async changeAll(change: (records: SessionMetaRecord[]) => readonly SessionMetaRecord[]): Promise<void> {
    const { result, list } = await this.write(async store => {
      const records = change(await store.getAll())
      await Promise.all([store.clear(), ...records.map(async record => store.put(record))])
      return records
    })
    list.clear()
    for (const record of result) list.put(record)
  }

  /** Lays the fields over the stored record, and answers it; null when there is none. */
  async update(id: string, fields: Partial<SessionMetaRecord>): Promise<SessionMetaRecord | null> {
    const { result, list } = await this.write(async store => {
      const stored = await store.get(id)
      if (!stored) return null
      const record = { ...stored, ...fields }
      if (!isEqual(record, stored)) await store.put(record)
      return record
    })
    const known = list.get(id)
    // Every message that is written comes by here, mostly without a change to the list.
    if (!result || isEqual(result, known)) return known ?? null
    list.put(result)
    return result
  }

  async getById(id: string): Promise<SessionMetaRecord | null> {
    return (await this.load()).get(id) ?? null
  }

  delete(id: string): Promise<void> {
    return this.deleteMany([id])
  }

  async deleteMany(ids: readonly string[]): Promise<void> {
    if (ids.length === 0) return
    const { list } = await this.write(store => Promise.all(ids.map(id => store.delete(id))))
    for (const id of ids) list.delete(id)
  }

  async clear(): Promise<void> {
    const { list } = await this.write(store => store.clear())
    list.clear()
  }

  async getAll(): Promise<SessionMetaRecord[]> {
    return (await this.load()).visible.slice()
  }

  async getAllIncludingHidden(): Promise<SessionMetaRecord[]> {
    return (await this.load()).getAll()
  }

  async getArchived(): Promise<SessionMetaRecord[]> {
    return (await this.load()).archived.slice()
  }

  async getPage(cursor = 0, limit = DEFAULT_PAGE_SIZE): Promise<SessionMetaPage> {
    return pageOf((await this.load()).visible, cursor, limit)
  }

  async getArchivedPage(cursor = 0, limit = DEFAULT_PAGE_SIZE): Promise<SessionMetaPage> {
    return pageOf((await this.load()).archived, cursor, limit)
  }

  async getTotal(): Promise<number> {
    return (await this.load()).visible.length
  }

  async getAllTotal(): Promise<number> {
    return (await this.load()).size
  }

  async getArchivedTotal(): Promise<number> {
    return (await this.load()).archived.length
  }

  close(): Promise<void> {
    return this.connection.close()
  }

  private load(): Promise<SessionList> {
    this.loading ??= this.readAll().catch(error => {
      this.loading = undefined
      throw error
    })
    return this.loading
  }

  private async readAll(): Promise<SessionList> {
    const database = await this.connection.open()
    return new SessionList(await database.getAll('records'))
  }

  /** Resolves when the change is on disk; the caller then repeats it in the list. */
  private async write<Result>(
    change: (store: RecordStore) => Promise<Result>,
  ): Promise<{ result: Result; list: SessionList }> {
    const list = await this.load()
    const database = await this.connection.open()
    const transaction = database.transaction('records', 'readwrite', { durability: 'strict' })
    try {
      return { result: await finishWrites(change(transaction.store), transaction.done), list }
    } catch (error) {
      undo(transaction)
      throw explainStorageError(error)
    }
  }
}

/** What was written before the failure would otherwise stay. */
function undo(transaction: IDBPTransaction<Schema, ['records'], 'readwrite'>): void {
  transaction.done.catch(() => {}) // The caller hears of the failure itself.
  try {
    transaction.abort()
  } catch {
    // The browser has undone it already.
  }
}

function pageOf(records: OrderedRecords<SessionMetaRecord>, cursor: number, limit: number): SessionMetaPage {
  const items = records.slice(cursor, cursor + limit)
  const next = cursor + items.length
  return { items, nextCursor: next < records.length ? next : null, total: records.length }
}

/** Databases of earlier versions lack some of the indexes. */
function upgrade(
  database: IDBPDatabase<Schema>,
  _old: number,
  _new: number | null,
  transaction: IDBPTransaction<Schema, 'records'[], 'versionchange'>,
): void {
  const store = database.objectStoreNames.contains('records')
    ? transaction.objectStore('records')
    : database.createObjectStore('records', { keyPath: 'id' })
  for (const name of ['sortOrder', 'createdAt', 'archivedAt'] as const) {
    if (!store.indexNames.contains(name)) store.createIndex(name, name)
  }
  if (!store.indexNames.contains('starredSortOrder')) store.createIndex('starredSortOrder', ['starred', 'sortOrder'])
}
