import type { Message } from '../../../shared/session/message'
import type { Session, SessionMeta, SessionMetaPage, SessionMetaRecord } from '../../../shared/session/session'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import { describeError } from '../../core/session/describe-error'
import { applyMessageInsert, type MessageInsertOptions } from '../../core/session/insert-message'
import { applyMessageRemoval } from '../../core/session/remove-message'
import { runInChunks } from '../../core/session/run-in-chunks'
import { SessionMetadataUpdateError, SessionNotFoundError } from '../../core/session/session-errors'
import type { SessionDeletionOperation } from '../../core/session/session-events'
import {
  assertNoMessageDataUpdate,
  createSessionMetaRecord,
  getSessionMetadataSnapshot,
  hasSessionMetaFields,
  isRecordBehind,
  projectSessionMeta,
} from '../../core/session/session-meta'
import { applyMessagesReplace, applyMessageUpdate, type MessagePatch } from '../../core/session/update-message'
import { getLogger } from '../../platform/logging/logger'
import { describeFoundSession, type FoundSession, rebuildSessionList } from './rebuild-session-list'
import { repairSession } from './recover-session'
import type { SessionEventBus } from './session-event-bus'
import { findPlaceBetween, numberSessionsAnew, SORT_ORDER_STEP } from './session-order'
import type { CurrentSessionRepository } from './session-repository'
import type { SessionPatch, SessionWriteCoordinator } from './session-write-coordinator'

const log = getLogger('session-service')

/** So many chats are written or deleted at a time. */
const CHUNK_SIZE = 20

export interface SessionServiceOptions {
  /** What new chats begin with. */
  getLastUsedModels?(): { chat?: SessionSettings; picture?: SessionSettings }
  createId?(): string
  now?(): number
  /** Whether this page writes the reply. A message that says so and has nobody who does was left behind. */
  isReplyRunning?(sessionId: string, messageId: string): boolean
  /** Ends what a chat is at. Called before it is archived. */
  silence?(sessionId: string): void
}

export interface SessionUpdateOptions {
  /** A screen that shows replies in the making keeps its newer text of them. */
  preserveCachedGeneratingMessages?: boolean
  /** Called as soon as the chat is on disk, also when its list record then can't be written. */
  onFullSessionPersisted?(session: Session): void
  /** The update itself says whether the chat is archived. */
  clearRecoveryArchive?: boolean
}

/** What services need that read a chat and change it. */
export interface SessionUpdater {
  getSession(id: string): Promise<Session | null>
  updateSessionWithMessages(
    id: string,
    update: (session: Session) => Session,
    options: SessionUpdateOptions,
  ): Promise<Session>
}

declare module '../../platform/application' {
  interface RendererApplication {
    sessions: SessionService
  }
}

/** In milliseconds: the disk may have room again. */
const RETRY_AFTER = 2000

type SessionMetadata = ReturnType<typeof getSessionMetadataSnapshot>

/** All that can be done with stored chats. Every change is on disk when it resolves, and is told on the event bus. */
export class SessionService {
  private initializing: Promise<void> | undefined
  private readonly createId: () => string
  private readonly now: () => number

  constructor(
    readonly repository: CurrentSessionRepository,
    private readonly writes: SessionWriteCoordinator,
    private readonly events: SessionEventBus,
    private readonly options: SessionServiceOptions = {},
  ) {
    this.createId = options.createId ?? (() => crypto.randomUUID())
    this.now = options.now ?? Date.now
  }

  initialize(): Promise<void> {
    this.initializing ??= this.repository.initialize()
    return this.initializing
  }

  /** The chat as it was last stored, repaired after an interrupted run. */
  async getSession(id: string): Promise<Session | null> {
    await this.initialize()
    try {
      const read = this.writes.getHeldSession(id) ?? (await this.repository.getSession(id))
      // A write may have ended while the chat was read.
      const session = this.writes.getHeldSession(id) ?? read
      if (!session) await this.dropRecordWithoutSession(id)
      return session && (await this.repair(session))
    } catch (error) {
      log.error('Failed to read session from repository', { sessionId: id, error: describeError(error) })
      throw error
    }
  }

  async listSessionsMetaPage(cursor: number, limit?: number): Promise<SessionMetaPage> {
    await this.initialize()
    try {
      return await this.repository.meta.getPage(cursor, limit)
    } catch (error) {
      log.error('Failed to read session list page from repository', { cursor, limit, error: describeError(error) })
      throw error
    }
  }

  async listArchivedSessionsMetaPage(cursor: number, limit?: number): Promise<SessionMetaPage> {
    await this.initialize()
    return this.repository.meta.getArchivedPage(cursor, limit)
  }

  async countSessionsMeta(): Promise<number> {
    await this.initialize()
    return this.repository.meta.getTotal()
  }

  async countArchivedSessionsMeta(): Promise<number> {
    await this.initialize()
    return this.repository.meta.getArchivedTotal()
  }

  /** In the order of the list. */
  async listAllSessionsMeta(): Promise<SessionMetaRecord[]> {
    await this.initialize()
    return this.repository.meta.getAll()
  }

  async listArchivedSessionsMeta(): Promise<SessionMetaRecord[]> {
    await this.initialize()
    return this.repository.meta.getArchived()
  }

  /** Puts the new chat at the top of the list, or right below another one. */
  async createSession(fields: Omit<Session, 'id'> & { id?: string }, neighbourId?: string): Promise<Session> {
    await this.initialize()
    const lastUsed = this.options.getLastUsedModels?.() ?? {}
    const session: Session = {
      ...fields,
      id: fields.id ?? this.createId(),
      threadName: fields.threadName ?? '',
      settings: { ...(fields.type === 'picture' ? lastUsed.picture : lastUsed.chat), ...fields.settings },
    }
    await this.repository.setSession(session)
    const record = await this.addToList(session, neighbourId).catch(error => {
      this.repository.deleteSessionSoon(session.id) // Nobody would find it, and whoever tries again would get a second one.
      throw error
    })
    this.writes.prime(session)
    await this.events.publish({ type: 'session-created', session, record })
    return session
  }

  async updateSessionWithMessages(
    id: string,
    patch: SessionPatch,
    options: SessionUpdateOptions = {},
  ): Promise<Session> {
    await this.initialize()
    const { onFullSessionPersisted, clearRecoveryArchive, preserveCachedGeneratingMessages = false } = options
    const updateMeta = typeof patch === 'function' || hasSessionMetaFields(patch)
    try {
      const { session, meta } = await this.writes.update(id, patch, { updateMeta, clearRecoveryArchive })
      onFullSessionPersisted?.(session)
      await this.publishUpdate(session, meta, preserveCachedGeneratingMessages)
      return session
    } catch (error) {
      if (!(error instanceof SessionMetadataUpdateError)) throw error
      onFullSessionPersisted?.(error.session)
      await this.publishUpdate(error.session, null, preserveCachedGeneratingMessages)
      throw error.metadataError
    }
  }

  /** Changes anything but the messages. */
  updateSession(
    id: string,
    patch: Partial<SessionMetadata> | ((session: SessionMetadata) => Partial<SessionMetadata>),
    options?: SessionUpdateOptions,
  ): Promise<Session> {
    const update = (session: Session) => {
      const fields = typeof patch === 'function' ? patch(getSessionMetadataSnapshot(session)) : patch
      assertNoMessageDataUpdate(fields)
      return { ...session, ...fields }
    }
    return this.updateSessionWithMessages(id, update, { preserveCachedGeneratingMessages: true, ...options })
  }

  /** Adds the message behind its anchor, or at the end. */
  async insertMessage(
    sessionId: string,
    message: Message,
    anchorId?: string,
    options?: MessageInsertOptions,
  ): Promise<void> {
    const insert = (session: Session) => applyMessageInsert(session, sessionId, message, anchorId, options)
    await this.updateSessionWithMessages(sessionId, insert, { preserveCachedGeneratingMessages: true })
  }

  async updateMessage(sessionId: string, messageId: string, patch: MessagePatch): Promise<void> {
    const update = (session: Session) => applyMessageUpdate(session, sessionId, messageId, patch)
    await this.updateSessionWithMessages(sessionId, update, { preserveCachedGeneratingMessages: true })
  }

  /** Replaces the messages of the current thread. */
  updateMessages(sessionId: string, messages: Message[] | ((messages: Message[]) => Message[])): Promise<Session> {
    const replace = (session: Session) => applyMessagesReplace(session, sessionId, messages)
    return this.updateSessionWithMessages(sessionId, replace, { preserveCachedGeneratingMessages: true })
  }

  removeMessage(
    sessionId: string,
    messageId: string,
    onFullSessionPersisted?: SessionUpdateOptions['onFullSessionPersisted'],
  ): Promise<Session> {
    const remove = (session: Session) => applyMessageRemoval(session, sessionId, messageId)
    return this.updateSessionWithMessages(sessionId, remove, {
      preserveCachedGeneratingMessages: true,
      onFullSessionPersisted,
    })
  }

  async deleteSession(id: string): Promise<void> {
    await this.initialize()
    await this.delete([id], 'session deletion', async () => {
      await this.repository.deleteSession(id)
      await this.dropRecords([id])
    })
  }

  async deleteSessions(ids: readonly string[]): Promise<void> {
    const unique = [...new Set(ids)]
    if (unique.length === 0) return
    await this.initialize()
    await this.delete(unique, 'bulk session deletion', async () => {
      await runInChunks(unique, CHUNK_SIZE, id => this.repository.deleteSession(id))
      await this.dropRecords(unique)
    })
    await this.publishListReset('visible', 'archived')
  }

  async archiveSession(id: string): Promise<void> {
    this.options.silence?.(id)
    await this.updateSession(id, { hidden: true, archivedAt: this.now() })
    await this.publishListReset('archived')
  }

  /** Drops list records without a chat on the way. */
  async archiveSessions(ids: readonly string[]): Promise<void> {
    const unique = [...new Set(ids)]
    if (unique.length === 0) return
    const archivedAt = this.now()
    const stale: string[] = []
    await runInChunks(unique, CHUNK_SIZE, async id => {
      this.options.silence?.(id)
      try {
        await this.updateSession(id, { hidden: true, archivedAt })
      } catch (error) {
        if (!(error instanceof SessionNotFoundError)) throw error
        stale.push(id)
      }
    })
    if (stale.length > 0) {
      await this.delete(stale, 'stale session meta cleanup', () => this.dropRecords(stale))
    }
    await this.publishListReset('visible', 'archived')
  }

  /** For a chat that cannot be loaded. */
  async archiveSessionWithoutLoading(id: string): Promise<void> {
    await this.initialize()
    this.options.silence?.(id)
    if (!(await this.writes.archiveMetadataOnly(id, this.now()))) throw new SessionNotFoundError(id)
    await this.publishListReset('visible', 'archived')
  }

  async restoreSession(id: string): Promise<void> {
    await this.updateSession(id, { hidden: false, archivedAt: undefined }, { clearRecoveryArchive: true })
    await this.publishListReset('visible', 'archived')
  }

  /** Passes over those that were deleted meanwhile. */
  async restoreSessions(ids: readonly string[]): Promise<void> {
    await runInChunks(ids, CHUNK_SIZE, async id => {
      try {
        await this.updateSession(id, { hidden: false, archivedAt: undefined }, { clearRecoveryArchive: true })
      } catch (error) {
        if (!(error instanceof SessionNotFoundError)) throw error
      }
    })
    await this.publishListReset('visible', 'archived')
  }

  async restoreSessionWithoutLoading(id: string): Promise<void> {
    await this.initialize()
    if (!(await this.writes.restoreMetadataOnly(id))) throw new SessionNotFoundError(id)
    await this.publishListReset('visible', 'archived')
  }

  /** The list has a database of its own, and damage may have taken it alone. */
  async recoverEmptySessionList(): Promise<void> {
    await this.initialize()
    if ((await this.repository.meta.getAllTotal()) > 0) return
    if ((await this.repository.getAllSessionIds()).length > 0) await this.recoverSessionList()
  }

  /** Makes the lists anew from the stored chats. */
  async recoverSessionList(): Promise<{ recovered: number; failed: number }> {
    await this.initialize()
    const before = await this.repository.meta.getAllIncludingHidden()
    const found: FoundSession[] = []
    const unreadable: string[] = []
    for (const id of await this.repository.getAllSessionIds()) {
      const session = await this.readForRecovery(id)
      if (session) found.push(describeFoundSession(session))
      else unreadable.push(id)
    }
    // A chat that was deleted meanwhile can't be read either.
    const remainingIds = new Set(unreadable.length > 0 ? await this.repository.getAllSessionIds() : [])
    const failed = unreadable.filter(id => remainingIds.has(id))
    if (failed.length > 0) {
      log.warn('Failed to recover sessions due to read errors', { failed: failed.length, sessionIds: failed })
    }
    const rebuild = { found, unreadableIds: new Set(failed), before, now: this.now() }
    await this.repository.meta.changeAll(records => rebuildSessionList(records, rebuild))
    await this.publishListReset('visible', 'archived')
    return { recovered: found.length, failed: failed.length }
  }

  /** Keeps the order, and makes room between neighbours. Screens don't hear of it. */
  async numberSessionsAnew(): Promise<void> {
    await this.initialize()
    await this.repository.meta.changeAll(records => numberSessionsAnew(records, this.now()))
  }

  /** Tells screens to draw these lists anew from their first page. */
  async publishListReset(...lists: ('visible' | 'archived')[]): Promise<void> {
    await this.initialize()
    const [visible, archived] = await Promise.all([
      lists.includes('visible') ? this.listSessionsMetaPage(0) : undefined,
      lists.includes('archived') ? this.listArchivedSessionsMetaPage(0) : undefined,
    ])
    await this.events.publish({ type: 'session-list-reset', visible, archived })
  }

  /** Null when the chat is just being deleted. */
  private async repair(session: Session): Promise<Session | null> {
    const isRunning = (messageId: string) => this.options.isReplyRunning?.(session.id, messageId) ?? false
    const repairLatest = (latest: Session) => repairSession(latest, isRunning)
    const repaired = repairLatest(session)
    const updateMeta = await this.isRecordBehind(session)
    if (repaired === session && !updateMeta) return session
    try {
      const written = await this.writes.updateFromSnapshot(session, repairLatest, { updateMeta })
      await this.publishUpdate(written.session, written.meta, true)
      return written.session
    } catch (error) {
      if (error instanceof SessionNotFoundError) return null
      // Also with a full disk people can read their chats.
      log.warn('Failed to store a repaired session', { sessionId: session.id, error: describeError(error) })
      return repaired
    }
  }

  /** The page may have gone between the writes of a chat and of its record. An archive that only the list knows stays. */
  private async isRecordBehind(session: Session): Promise<boolean> {
    const record = await this.repository.meta.getById(session.id)
    return record !== null && !record.recoveryArchived && isRecordBehind(record, projectSessionMeta(session))
  }

  /** The same for a deletion. A chat that is there but can't be read keeps its record. */
  private async dropRecordWithoutSession(id: string): Promise<void> {
    if (!(await this.repository.meta.getById(id)) || (await this.repository.getAllSessionIds()).includes(id)) return
    await this.delete([id], 'stale session meta cleanup', () => this.dropRecords([id]))
  }

  /** Of chats that are gone for good: a disk that does not take this now gets it again. */
  private async dropRecords(ids: readonly string[]): Promise<void> {
    try {
      await this.repository.meta.deleteMany(ids)
    } catch (error) {
      log.warn('Deleted sessions are still in the list', { sessionIds: ids, error: describeError(error) })
      const tryAgain = () => Promise.all(ids.map(id => this.dropRecordWithoutSession(id)))
      setTimeout(() => tryAgain().catch(() => {}), RETRY_AFTER) // whoever opens such a chat tries it as well
    }
  }

  private async readForRecovery(id: string): Promise<Session | null> {
    try {
      return await this.getSession(id)
    } catch (error) {
      log.error('Failed to read session during session-list recovery', { sessionId: id, error: describeError(error) })
      return null
    }
  }

  private publishUpdate(
    session: Session,
    meta: SessionMeta | null,
    preserveCachedGeneratingMessages: boolean,
  ): Promise<void> {
    return this.events.publish({ type: 'session-updated', session, meta, preserveCachedGeneratingMessages })
  }

  private delete(
    ids: readonly string[],
    operation: SessionDeletionOperation,
    remove: () => Promise<void>,
  ): Promise<void> {
    return this.writes.deleteMany(ids, async () => {
      await this.events.publish({ type: 'session-will-delete', ids, operation })
      await remove()
      await this.events.publish({ type: 'session-deleted', ids })
    })
  }

  private async addToList(session: Session, neighbourId: string | undefined): Promise<SessionMetaRecord> {
    const now = this.now()
    const record = createSessionMetaRecord(session, await this.findPlaceBelow(neighbourId, now), now)
    await this.repository.meta.create(record)
    return record
  }

  private async findPlaceBelow(neighbourId: string | undefined, now: number): Promise<number> {
    const records = await this.repository.meta.getAllIncludingHidden()
    const anchor = records.find(record => record.id === neighbourId && !record.hidden)
    const highest = records[0]?.sortOrder ?? 0
    // Where the clock was ahead once, chats would otherwise begin far down in the list until it has caught up.
    if (!anchor) return highest < now ? now : highest + SORT_ORDER_STEP
    const lower = records.find(record => record.sortOrder < anchor.sortOrder)
    if (!lower) return anchor.sortOrder - 2 * SORT_ORDER_STEP
    const place = findPlaceBetween(anchor.sortOrder, lower.sortOrder)
    if (place !== undefined) return place
    await this.numberSessionsAnew()
    await this.publishListReset('visible')
    return this.findPlaceBelow(neighbourId, now)
  }
}
