// Stands in until the engine's session service and its events are there: keeps new chats and tells of them, no more.
import type { Session, SessionMetaPage, SessionMetaRecord } from '../../../shared/session/session'
import { createSessionMetaRecord } from '../../core/session/session-meta'
import type { IndexedDBSessionMetaStorage } from '../../platform/databases/session-meta-storage'
import { StorageKeyGenerator } from '../../platform/storage/storage-keys'
import type { StoreStorage } from '../../platform/storage/store-storage'

interface SessionCreated {
  type: 'session-created'
  session: Session
  record: SessionMetaRecord
}

type Listener = (event: SessionCreated) => unknown

export class StandInSessionEvents {
  private readonly listeners = new Set<Listener>()

  subscribe(listener: Listener): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  async publish(event: SessionCreated): Promise<void> {
    await Promise.allSettled([...this.listeners].map(async listener => listener(event)))
  }
}

export class StandInSessions {
  constructor(
    private readonly storage: StoreStorage,
    private readonly meta: IndexedDBSessionMetaStorage,
    private readonly events: StandInSessionEvents,
  ) {}

  getSession(id: string): Promise<Session | null> {
    return this.storage.getItem<Session | null>(StorageKeyGenerator.session(id), null)
  }

  listSessionsMetaPage(cursor: number, limit?: number): Promise<SessionMetaPage> {
    return this.meta.getPage(cursor, limit)
  }

  listArchivedSessionsMetaPage(cursor: number, limit?: number): Promise<SessionMetaPage> {
    return this.meta.getArchivedPage(cursor, limit)
  }

  async createSession(fields: Omit<Session, 'id'>): Promise<Session> {
    const session = { ...fields, id: crypto.randomUUID() }
    await this.storage.setItemNow(StorageKeyGenerator.session(session.id), session)
    const now = Date.now()
    const record = createSessionMetaRecord(session, now, now)
    await this.meta.create(record)
    await this.events.publish({ type: 'session-created', session, record })
    return session
  }
}
