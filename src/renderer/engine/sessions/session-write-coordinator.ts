import type { Session, SessionMeta, SessionMetaRecord } from '../../../shared/session/session'
import { SessionMetadataUpdateError, SessionNotFoundError } from '../../core/session/session-errors'
import { projectSessionMetaUpdate } from '../../core/session/session-meta'
import type { CurrentSessionRepository } from './session-repository'

/** Fields to lay over the chat, or a function that makes the new chat of the latest one. */
export type SessionPatch = Partial<Session> | ((session: Session) => Session)

export interface SessionWriteOptions {
  /** False leaves the chat's list record alone. */
  updateMeta?: boolean
  /** The write itself says whether the chat is archived, whatever its list record says. */
  clearRecoveryArchive?: boolean
}

export interface SessionWrite {
  session: Session
  /** What was written to the list record, or null. */
  meta: SessionMeta | null
}

export interface SessionWriteHooks {
  /** Where to look for a chat that has not been written lately. Without it: the repository. */
  readCurrentSession?(id: string): Promise<Session | null>
  /** Deleting the chat has failed half-way: forget what is remembered of it. */
  discardCurrentSession?(id: string): void
  /** Somebody looks at the chat or writes a reply to it, so the next write may come any moment. */
  isSessionInUse?(id: string): boolean
}

declare module '../../platform/application' {
  interface RendererApplication {
    sessionWrites: SessionWriteCoordinator
  }
}

/** A chat that nobody has written or used for this long is read from storage again. */
const HELD_MILLISECONDS = 5 * 60_000
/** Archiving a whole list writes thousands of chats, which would not fit into memory. */
const MOST_HELD = 20

interface HeldSession {
  session: Session
  timer: ReturnType<typeof setTimeout>
}

/**
 * The only writer of chats. The writes of one chat run one after the other, each on top of what the last one has
 * stored; those of different chats do not wait for each other.
 */
export class SessionWriteCoordinator {
  /** Exactly what is on disk, for chats written lately. */
  private readonly held = new Map<string, HeldSession>()
  /** What the storage has been given, but not confirmed. */
  private readonly unconfirmed = new Map<string, Session>()
  /** The last task of each queue. Never fails. */
  private readonly tails = new Map<string, Promise<void>>()
  /** Chats that are being deleted or are gone, with the last deletion of each. */
  private readonly deletions = new Map<string, symbol>()
  /**
   * When a chat was archived without being loaded, which only its list record knows yet: the next write carries it
   * into the chat. Null for chats known to have no such mark.
   */
  private readonly recoveryArchives = new Map<string, number | null>()

  constructor(
    private readonly repository: CurrentSessionRepository,
    private readonly hooks: SessionWriteHooks = {},
  ) {}

  /** The chat as it was last written, unless that is some time ago. */
  getHeldSession(id: string): Session | undefined {
    return this.held.get(id)?.session
  }

  /** The next write starts from what the screens show, which is more than could be stored. */
  discardHeldSession(id: string): void {
    this.letGo(id)
  }

  async update(id: string, patch: SessionPatch, options?: SessionWriteOptions): Promise<SessionWrite> {
    return this.enqueue(id, () => this.write(id, patch, options))
  }

  /**
   * For the moment in which the page is left, when no queue gets its turn any more: hands the chat to the storage with
   * this change. A chat that nobody has written lately has none.
   */
  updateWhileLeaving(id: string, change: (session: Session) => Session): void {
    const latest = this.unconfirmed.get(id) ?? this.getHeldSession(id)
    if (latest) this.writeSoon(change(latest))
  }

  /** For a chat that could not be stored: the storage goes on trying. */
  writeSoon(session: Session): void {
    if (!this.deletions.has(session.id)) this.repository.setSessionSoon(session)
  }

  /** Spares reading a chat that the caller has just read. */
  async updateFromSnapshot(
    snapshot: Session,
    patch: SessionPatch,
    options?: SessionWriteOptions,
  ): Promise<SessionWrite> {
    return this.enqueue(snapshot.id, () => this.write(snapshot.id, patch, options, snapshot))
  }

  /** For a chat that cannot be loaded. Null when the lists do not know it. */
  async archiveMetadataOnly(id: string, archivedAt: number): Promise<SessionMetaRecord | null> {
    return this.enqueue(id, async () => {
      const record = await this.repository.meta.update(id, { hidden: true, archivedAt, recoveryArchived: true })
      if (record) this.recoveryArchives.set(id, archivedAt)
      return record
    })
  }

  /** Loads the chat only when the archive is part of it. Null when the lists do not know it. */
  async restoreMetadataOnly(id: string): Promise<SessionMetaRecord | null> {
    return this.enqueue(id, async () => {
      const record = await this.repository.meta.getById(id)
      if (!record) return null
      const restored = { hidden: false, archivedAt: undefined }
      const isInSession = record.archivedAt !== undefined && !record.recoveryArchived
      if (isInSession || this.getHeldSession(id)?.archivedAt !== undefined) {
        await this.write(id, restored, { clearRecoveryArchive: true })
        return this.repository.meta.getById(id)
      }
      const updated = await this.repository.meta.update(id, { ...restored, recoveryArchived: undefined })
      if (updated) this.recoveryArchives.set(id, null)
      return updated
    })
  }

  delete(id: string, work: () => Promise<void>): Promise<void> {
    return this.deleteMany([id], work)
  }

  /** Lets earlier writes finish, refuses later ones, and runs the work that deletes. */
  async deleteMany(ids: readonly string[], work: () => Promise<void>): Promise<void> {
    const unique = [...new Set(ids)]
    const deletion = Symbol()
    for (const id of unique) this.deletions.set(id, deletion)
    const earlier = unique.map(id => this.tails.get(id))
    const run = async () => {
      await Promise.all(earlier)
      for (const id of unique) this.forget(id)
      try {
        await work()
      } catch (error) {
        for (const id of unique) {
          this.hooks.discardCurrentSession?.(id)
          if (this.deletions.get(id) === deletion) this.deletions.delete(id)
        }
        throw error
      }
    }
    const running = run()
    for (const id of unique) this.setTail(id, running)
    await running
  }

  /** Takes up a chat that was just created. */
  prime(session: Session): void {
    this.deletions.delete(session.id)
    this.recoveryArchives.set(session.id, null)
    this.hold(session)
  }

  /** Resolves when all that was asked for so far is on disk with its list record, or has failed. */
  async settled(): Promise<void> {
    await Promise.all(this.tails.values())
  }

  dispose(): void {
    for (const { timer } of this.held.values()) clearTimeout(timer)
    this.held.clear()
  }

  private enqueue<Result>(id: string, task: () => Promise<Result>): Promise<Result> {
    if (this.deletions.has(id)) throw new SessionNotFoundError(id)
    const running = (this.tails.get(id) ?? Promise.resolve()).then(task)
    this.setTail(id, running)
    return running
  }

  private setTail(id: string, running: Promise<unknown>): void {
    const settle = () => {
      if (this.tails.get(id) === tail) this.tails.delete(id)
    }
    const tail = running.then(settle, settle)
    this.tails.set(id, tail)
  }

  private async write(
    id: string,
    patch: SessionPatch,
    { updateMeta = true, clearRecoveryArchive = false }: SessionWriteOptions = {},
    snapshot?: Session,
  ): Promise<SessionWrite> {
    const archivedAt = clearRecoveryArchive ? null : await this.getRecoveryArchive(id)
    const held = this.getHeldSession(id)
    const current = held ?? snapshot ?? (await this.readCurrentSession(id))
    if (!current) throw new SessionNotFoundError(id)
    const changed = typeof patch === 'function' ? patch(current) : { ...current, ...patch }
    const session = archivedAt === null ? changed : { ...changed, hidden: true, archivedAt }
    if (session === held) return { session, meta: null }

    this.unconfirmed.set(id, session)
    try {
      await this.repository.setSession(session)
    } finally {
      this.unconfirmed.delete(id)
    }
    this.hold(session)
    this.recoveryArchives.set(id, null)

    // Once the archive is part of the chat, a mark left on the list record would let a restored chat fall back.
    if (!updateMeta && archivedAt === null) return { session, meta: null }
    const meta = projectSessionMetaUpdate(session)
    try {
      await this.repository.meta.update(id, meta)
    } catch (error) {
      throw new SessionMetadataUpdateError(session, error)
    }
    return { session, meta }
  }

  private async getRecoveryArchive(id: string): Promise<number | null> {
    const known = this.recoveryArchives.get(id)
    if (known !== undefined) return known
    const record = await this.repository.meta.getById(id)
    const archivedAt = record?.recoveryArchived ? (record.archivedAt ?? null) : null
    this.recoveryArchives.set(id, archivedAt)
    return archivedAt
  }

  private readCurrentSession(id: string): Promise<Session | null> {
    return this.hooks.readCurrentSession?.(id) ?? this.repository.getSession(id)
  }

  private hold(session: Session): void {
    const { id } = session
    this.letGo(id)
    const timer = setTimeout(() => this.release(id) || this.hold(session), HELD_MILLISECONDS)
    this.held.set(id, { session, timer })
    // The first one was written longest ago.
    if (this.held.size > MOST_HELD) [...this.held.keys()].some(heldId => this.release(heldId))
  }

  /** False while the chat is being written or used. */
  private release(id: string): boolean {
    if (this.tails.has(id) || this.hooks.isSessionInUse?.(id)) return false
    this.letGo(id)
    return true
  }

  private letGo(id: string): void {
    clearTimeout(this.held.get(id)?.timer)
    this.held.delete(id)
  }

  private forget(id: string): void {
    this.letGo(id)
    this.recoveryArchives.delete(id)
  }
}
