/*
 * Passes calls for list records on to the IndexedDB storage, wrapped so that a failure comes out
 * with the name of its operation. Calls about a single record hand over its id as well; those
 * about many or all records have none to give. The class keeps no records itself, so what is read
 * or written is up to the storage. Callers may look at the operation names, so changing one
 * changes what they see.
 */
import type { SessionMetaPage, SessionMetaRecord } from '../../../shared/session/session'
import { normalizeRepositoryError } from '../../core/session/session-errors'
import type { IndexedDBSessionMetaStorage } from '../../platform/databases/session-meta-storage'

/** The list records of all chats. Every failure names the operation that failed. */
export class CurrentSessionMetaRepository {
  constructor(private readonly storage: IndexedDBSessionMetaStorage) {}

  initialize(): Promise<void> {
    // The call is handed over as a function, not as a promise, so that the wrapper starts it and
    // can also deal with what is thrown at once.
    return normalizeRepositoryError('initialize', () => this.storage.initialize())
  }

  create(record: SessionMetaRecord): Promise<void> {
    return normalizeRepositoryError('create-meta', () => this.storage.create(record), record.id)
  }

  createMany(records: readonly SessionMetaRecord[]): Promise<void> {
    return normalizeRepositoryError('create-meta-many', () => this.storage.createMany(records))
  }

  /** Lays the fields over the stored record and answers it; null when there is none. */
  update(id: string, fields: Partial<SessionMetaRecord>): Promise<SessionMetaRecord | null> {
    // The id comes from its own argument, because `fields` is partial and may lack one.
    return normalizeRepositoryError('update-meta', () => this.storage.update(id, fields), id)
  }

  getById(id: string): Promise<SessionMetaRecord | null> {
    return normalizeRepositoryError('get-meta', () => this.storage.getById(id), id)
  }

  delete(id: string): Promise<void> {
    return normalizeRepositoryError('delete-meta', () => this.storage.delete(id), id)
  }

  deleteMany(ids: readonly string[]): Promise<void> {
    return normalizeRepositoryError('delete-meta-many', () => this.storage.deleteMany(ids))
  }

  getAll(): Promise<SessionMetaRecord[]> {
    return normalizeRepositoryError('list-meta', () => this.storage.getAll())
  }

  getAllIncludingHidden(): Promise<SessionMetaRecord[]> {
    return normalizeRepositoryError('list-meta-including-hidden', () => this.storage.getAllIncludingHidden())
  }

  getArchived(): Promise<SessionMetaRecord[]> {
    return normalizeRepositoryError('list-archived-meta', () => this.storage.getArchived())
  }

  getArchivedPage(cursor?: number, limit?: number): Promise<SessionMetaPage> {
    // An omitted cursor or limit is passed on as undefined; no default is set here.
    return normalizeRepositoryError('list-archived-meta-page', () => this.storage.getArchivedPage(cursor, limit))
  }

  getPage(cursor?: number, limit?: number): Promise<SessionMetaPage> {
    return normalizeRepositoryError('list-meta-page', () => this.storage.getPage(cursor, limit))
  }

  getTotal(): Promise<number> {
    return normalizeRepositoryError('count-meta', () => this.storage.getTotal())
  }

  getAllTotal(): Promise<number> {
    return normalizeRepositoryError('count-all-meta', () => this.storage.getAllTotal())
  }

  getArchivedTotal(): Promise<number> {
    return normalizeRepositoryError('count-archived-meta', () => this.storage.getArchivedTotal())
  }

  /** Puts what the function makes of all records in their place. Nothing can be written in between. */
  changeAll(change: (records: SessionMetaRecord[]) => readonly SessionMetaRecord[]): Promise<void> {
    // The function goes down to the storage instead of being applied here between a `getAll` and a
    // write, which would let other writes slip in. It must return its records directly, not a
    // promise. Failures carry the name `replace-meta`.
    return normalizeRepositoryError('replace-meta', () => this.storage.changeAll(change))
  }

  clear(): Promise<void> {
    return normalizeRepositoryError('clear-meta', () => this.storage.clear())
  }
}
