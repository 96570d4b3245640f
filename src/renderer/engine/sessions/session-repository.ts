import { isPlainObject } from 'es-toolkit'
import type { Session } from '../../../shared/session/session'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import { migrateSession, type StoredSession } from '../../core/session/migrate-session'
import { normalizeRepositoryError } from '../../core/session/session-errors'
import type { IndexedDBSessionMetaStorage } from '../../platform/databases/session-meta-storage'
import { StorageKeyGenerator } from '../../platform/storage/storage-keys'
import type { StoreStorage } from '../../platform/storage/store-storage'
import { uiStore } from '../../platform/ui-state/ui-store'
import { CurrentSessionMetaRepository } from './session-meta-repository'

export type SessionDataStorage = Pick<StoreStorage, 'getItem' | 'setItem' | 'setItemNow' | 'removeItem' | 'getAllKeys'>

const KEY_PREFIX = StorageKeyGenerator.session('')

/** The stored chats: each one whole under its own key, with a record for the lists beside it. */
export class CurrentSessionRepository {
  readonly meta: CurrentSessionMetaRepository

  constructor(
    private readonly dataStorage: SessionDataStorage,
    metaStorage: IndexedDBSessionMetaStorage,
  ) {
    this.meta = new CurrentSessionMetaRepository(metaStorage)
  }

  initialize(): Promise<void> {
    return this.meta.initialize()
  }

  /** With a pattern, a chat without it in its JSON text may count as missing. */
  getSession(id: string, having?: RegExp): Promise<Session | null> {
    const read = async () => {
      const stored = await this.dataStorage.getItem<StoredSession | null>(StorageKeyGenerator.session(id), null, having)
      // The key says whose record it is, also where the record itself does not.
      if (!isPlainObject(stored)) return null
      return migrateSession({ ...stored, id, settings: { ...readOlderChoices(id), ...stored.settings } })
    }
    return normalizeRepositoryError('get-session', read, id)
  }

  /** Resolves when the chat is on disk. */
  setSession(session: Session): Promise<void> {
    const write = () => this.dataStorage.setItemNow(StorageKeyGenerator.session(session.id), session)
    return normalizeRepositoryError('set-session', write, session.id)
  }

  /** Returns at once. */
  setSessionSoon(session: Session): void {
    this.dataStorage.setItem(StorageKeyGenerator.session(session.id), session)
  }

  deleteSession(id: string): Promise<void> {
    const remove = () => this.dataStorage.removeItem(StorageKeyGenerator.session(id))
    return normalizeRepositoryError('delete-session', remove, id)
  }

  /** Returns at once. */
  deleteSessionSoon(id: string): void {
    this.dataStorage.setItem(StorageKeyGenerator.session(id), null)
  }

  async getAllSessionIds(): Promise<string[]> {
    const keys = await normalizeRepositoryError('list-session-ids', () => this.dataStorage.getAllKeys())
    const ids = keys.filter(key => key.startsWith(KEY_PREFIX)).map(key => key.slice(KEY_PREFIX.length))
    return ids.filter(id => id !== '' && id !== 'undefined')
  }
}

/** These two were once kept beside the chats. They become part of a chat with its next write. */
function readOlderChoices(id: string): SessionSettings {
  const { sessionWebBrowsingMap, sessionKnowledgeBaseMap } = uiStore.getState()
  const webBrowsing = sessionWebBrowsingMap[id]
  const knowledgeBase = sessionKnowledgeBaseMap[id]
  return { ...(webBrowsing !== undefined && { webBrowsing }), ...(knowledgeBase && { knowledgeBase }) }
}
