import type { QueryClient, QueryKey } from '@tanstack/react-query'
import type { Session, SessionMeta, SessionMetaPage, SessionMetaRecord } from '../../../shared/session/session'
import { SessionNotFoundError } from '../../core/session/session-errors'
import type { SessionEvent, SessionEventListener } from '../../core/session/session-events'
import { isRecordBehind } from '../../core/session/session-meta'
import { applyMessageUpdate, type MessagePatch } from '../../core/session/update-message'
import { DEFAULT_PAGE_SIZE } from '../databases/session-meta-storage'
import { mergeCachedGeneratingMessages } from './generating-messages'
import { QueryKeys } from './query-client'
import { createSessionQueryDefinitions, type SessionQueries, type SessionSource } from './session-queries'
import {
  applySessionListUpdate,
  type CachedSessionList,
  listRecords,
  type SessionRecordsUpdate,
  singlePage,
  sortSessionRecords,
} from './session-records'

declare module '../application' {
  interface RendererApplication {
    sessionQueryBridge: SessionQueryBridge
  }
}

export interface SessionEvents {
  subscribe(listener: SessionEventListener): () => void
}

/**
 * Stands between the screens' cache and the session service: reads come from the cache, and every stored change is put
 * into it, so that no write waits for a read.
 */
export class SessionQueryBridge {
  readonly queries: SessionQueries
  private readonly stopListening: () => void
  /** Grows with every change of the visible list, so that a page read before it is not put over it. */
  private generation = 0
  /** The last refresh, while there is one. */
  private refreshing: Promise<void> | undefined

  constructor(
    private readonly client: QueryClient,
    private readonly source: SessionSource,
    events: SessionEvents,
  ) {
    this.queries = createSessionQueryDefinitions(source)
    this.stopListening = events.subscribe(event => this.project(event))
  }

  dispose(): void {
    this.stopListening()
  }

  // Chats

  /** Undefined when the cache does not know it, null when it knows that there is none. */
  getCachedSession(id: string): Session | null | undefined {
    return this.client.getQueryData<Session | null>(QueryKeys.ChatSession(id))
  }

  async getSession(id: string): Promise<Session | null> {
    const cached = this.getCachedSession(id)
    return cached !== undefined ? cached : this.client.fetchQuery(this.queries.session(id))
  }

  discardSessionCache(id: string): void {
    this.client.removeQueries({ queryKey: QueryKeys.ChatSession(id), exact: true })
  }

  updateSessionCache(id: string, patch: Partial<Session> | ((session: Session) => Session)): void {
    const session = this.getCachedSession(id)
    if (!session) return
    this.setSession(id, typeof patch === 'function' ? patch(session) : { ...session, ...patch })
  }

  /** Changes a message on the screen only, as while a reply streams in. */
  async updateMessageCache(sessionId: string, messageId: string, patch: MessagePatch): Promise<void> {
    // A chat that is there changes at once, so that whoever reads it next finds the newest text.
    if (this.getCachedSession(sessionId) === undefined) await this.getSession(sessionId)
    const session = this.getCachedSession(sessionId)
    if (!session) throw new SessionNotFoundError(sessionId)
    this.setSession(sessionId, applyMessageUpdate(session, sessionId, messageId, patch))
  }

  private setSession(id: string, session: Session | null): void {
    if (this.getCachedSession(id) !== session) this.client.setQueryData(QueryKeys.ChatSession(id), session)
  }

  // Lists

  getCachedSessionsMeta(): SessionMetaRecord[] {
    return listRecords(this.getList(QueryKeys.ChatSessionsList))
  }

  async listSessionsMeta(): Promise<SessionMetaRecord[]> {
    const cached = this.getCachedSessionsMeta()
    return cached.length > 0 ? cached : listRecords(await this.client.fetchInfiniteQuery(this.queries.sessions))
  }

  updateSessionListData(update: SessionRecordsUpdate): void {
    this.updateList(QueryKeys.ChatSessionsList, update)
  }

  updateArchivedSessionListData(update: SessionRecordsUpdate): void {
    this.updateList(QueryKeys.ArchivedChatSessionsList, update)
  }

  resetSessionList(page: SessionMetaPage): void {
    this.client.setQueryData(QueryKeys.ChatSessionsList, singlePage(page))
  }

  resetArchivedSessionList(page: SessionMetaPage): void {
    this.client.setQueryData(QueryKeys.ArchivedChatSessionsList, singlePage(page))
  }

  /** Whoever changes the visible list by other ways makes running refreshes give up. */
  invalidateVisibleListRefresh(): void {
    this.generation += 1
  }

  /** Reads the visible list anew. Refreshes run one after the other, and only the last one asked for writes. */
  async refreshVisibleSessionList(): Promise<void> {
    this.invalidateVisibleListRefresh()
    const generation = this.generation
    const earlier = this.refreshing
    const refreshing = (async () => {
      await earlier?.catch(() => {})
      const page = generation === this.generation && (await this.readVisibleSessionListPage(generation))
      if (page && generation === this.generation) this.resetSessionList(page)
    })()
    this.refreshing = refreshing
    try {
      await refreshing
    } finally {
      if (this.refreshing === refreshing) this.refreshing = undefined
    }
  }

  /** As much of the list as is loaded, so that nobody loses their place in it; null when the list changed meanwhile. */
  async readVisibleSessionListPage(generation: number): Promise<SessionMetaPage | null> {
    const length = Math.max(DEFAULT_PAGE_SIZE, this.getCachedSessionsMeta().length)
    const read = () => this.source.listSessionsMetaPage(0, length)
    try {
      return await read()
    } catch {
      if (generation !== this.generation) return null
    }
    try {
      return await read()
    } catch {
      // Screens read the list again themselves, and show the failure if there still is one.
      if (generation === this.generation) {
        await this.client.invalidateQueries({ queryKey: QueryKeys.ChatSessionsList }).catch(() => {})
      }
      return null
    }
  }

  private getList(key: QueryKey): CachedSessionList | undefined {
    return this.client.getQueryData<CachedSessionList>(key)
  }

  private updateList(key: QueryKey, update: SessionRecordsUpdate): void {
    const list = this.getList(key)
    if (list?.pages.length) this.client.setQueryData(key, applySessionListUpdate(list, update))
  }

  // Events

  async project(event: SessionEvent): Promise<void> {
    switch (event.type) {
      case 'session-created':
        return this.addSession(event.session, event.record)
      case 'session-updated':
        return this.changeSession(event.session, event.meta, event.preserveCachedGeneratingMessages)
      case 'session-deleted':
        return this.removeSessions(new Set(event.ids))
      case 'session-list-reset':
        await Promise.all([
          event.visible && this.renewVisibleList(event.visible),
          event.archived && this.renewArchivedList(event.archived),
        ])
    }
  }

  private async renewVisibleList(firstPage: SessionMetaPage): Promise<void> {
    if (isLongerThan(this.getList(QueryKeys.ChatSessionsList), firstPage)) return this.refreshVisibleSessionList()
    this.invalidateVisibleListRefresh()
    this.resetSessionList(firstPage)
  }

  private async renewArchivedList(firstPage: SessionMetaPage): Promise<void> {
    const list = this.getList(QueryKeys.ArchivedChatSessionsList)
    const isCut = isLongerThan(list, firstPage)
    this.resetArchivedSessionList(
      isCut ? await this.source.listArchivedSessionsMetaPage(0, listRecords(list).length) : firstPage,
    )
  }

  private async addSession(session: Session, record: SessionMetaRecord): Promise<void> {
    const wasRefreshing = this.refreshing !== undefined
    this.invalidateVisibleListRefresh()
    this.setSession(session.id, session)
    const hasMore = this.getList(QueryKeys.ChatSessionsList)?.pages.at(-1)?.nextCursor != null
    this.updateSessionListData(records => sortSessionRecords([...records, record]))
    // Behind the last one that is loaded there may be others that come before it.
    const isLast = this.getCachedSessionsMeta().at(-1)?.id === record.id
    if (wasRefreshing || (hasMore && isLast)) await this.refreshVisibleSessionList()
  }

  private async changeSession(session: Session, meta: SessionMeta | null, keepGenerating: boolean): Promise<void> {
    const { id } = session
    // Only for those that somebody has asked for: a whole list that is being archived would not fit into memory.
    if (this.client.getQueryState(QueryKeys.ChatSession(id))) {
      this.setSession(id, keepGenerating ? mergeCachedGeneratingMessages(session, this.getCachedSession(id)) : session)
    }
    const record = this.getCachedSessionsMeta().find(cached => cached.id === id)
    // Every message that is written comes by here, mostly without a change to the list.
    if (!meta || !(record ? isRecordBehind(record, meta) : this.refreshing)) return
    const needsRefresh =
      this.refreshing !== undefined || (record && Boolean(record.starred) !== Boolean(session.starred))
    if (needsRefresh) this.invalidateVisibleListRefresh()
    this.updateSessionListData(records =>
      sortSessionRecords(records.map(cached => (cached.id === id ? { ...cached, ...meta } : cached))),
    )
    if (needsRefresh) await this.refreshVisibleSessionList()
  }

  private async removeSessions(ids: ReadonlySet<string>): Promise<void> {
    const wasRefreshing = this.refreshing !== undefined
    this.invalidateVisibleListRefresh()
    // Null, so that a screen that still shows one sees that it is gone.
    for (const id of ids) this.setSession(id, null)
    const remove: SessionRecordsUpdate = records => records.filter(record => !ids.has(record.id))
    this.updateSessionListData(remove)
    this.updateArchivedSessionListData(remove)
    if (wasRefreshing) await this.refreshVisibleSessionList()
  }
}

/** Somebody has loaded more than the first page, and would lose their place with it alone. */
function isLongerThan(list: CachedSessionList | undefined, firstPage: SessionMetaPage): boolean {
  return firstPage.nextCursor !== null && listRecords(list).length > firstPage.items.length
}
