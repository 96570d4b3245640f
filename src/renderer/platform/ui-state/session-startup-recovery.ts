// A chat can be so large or so damaged that the page stops while it loads it. Local storage therefore names the chat that
// is being loaded: where the name is still there when the next page starts, that chat is opened only when people ask for it.
import { getDefaultStore } from 'jotai'
import { z } from 'zod'
import { beforeClosing } from '../storage/closing'
import { currentSessionIdAtom } from './current-session'
import { keepTwice } from './kept-twice'
import { keepLocally, readLocally } from './local-storage'
import { NEW_SESSION } from './ui-store'

const INFLIGHT_KEY = 'parlane.sessionStartupInflight'
const FAILED_KEY = 'parlane.sessionStartupFailed'

const AttemptSchema = z.object({ sessionId: z.string().refine(isRecoverableSessionId) })
/** A damaged id takes no other with it. */
const FailedSchema = z.array(z.unknown()).transform(ids => ids.filter(id => typeof id === 'string'))

interface Snapshot {
  /** The chat that people want to try again. */
  retrySessionId: string | null
  revision: number
}

export class SessionStartupRecoveryCoordinator {
  /** What this page is loading. */
  private activeAttemptSessionId: string | null = null
  private snapshot: Snapshot = { retrySessionId: null, revision: 0 }
  private readonly listeners = new Set<() => void>()

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  readonly getSnapshot = (): Snapshot => this.snapshot

  /** Before the first screen. */
  promotePreviousAttempt(): void {
    const sessionId = readInflightSessionId()
    if (sessionId !== null && sessionId !== this.activeAttemptSessionId) this.fail(sessionId)
  }

  begin(sessionId: string): void {
    if (!isRecoverableSessionId(sessionId)) return
    this.activeAttemptSessionId = sessionId
    keepLocally(INFLIGHT_KEY, { sessionId, startedAt: Date.now() })
  }

  /** Nobody waits for the chat any more. */
  abandon(sessionId: string): void {
    if (this.activeAttemptSessionId === sessionId) this.activeAttemptSessionId = null
    // Twice: a mark that comes back with an older state of the local storage would shut people out of a sound chat.
    if (readInflightSessionId() === sessionId) keepTwice(INFLIGHT_KEY, null)
  }

  /** The page goes in good order. */
  readonly abandonAll = (): void => {
    if (this.activeAttemptSessionId !== null) this.abandon(this.activeAttemptSessionId)
  }

  /** The chat is on screen. */
  settle(sessionId: string): void {
    this.abandon(sessionId)
    changeFailedSessionIds(ids => ids.filter(id => id !== sessionId))
    if (!this.leave(sessionId)) this.publish()
  }

  fail(sessionId: string): void {
    if (!isRecoverableSessionId(sessionId)) return
    this.abandon(sessionId)
    changeFailedSessionIds(ids => (ids.includes(sessionId) ? ids : [...ids, sessionId]))
    if (!this.leave(sessionId)) this.publish()
  }

  isRecoveryRequired(sessionId: string): boolean {
    if (readFailedSessionIds().includes(sessionId)) return true
    return sessionId !== this.activeAttemptSessionId && readInflightSessionId() === sessionId
  }

  shouldSkipAutoRestore(sessionId: string): boolean {
    const isRequired = this.isRecoveryRequired(sessionId)
    if (isRequired) this.fail(sessionId)
    return isRequired
  }

  retry(sessionId: string): void {
    this.publish(sessionId)
  }

  /** False when people did not want to try this one again. */
  leave(sessionId: string): boolean {
    const wasWanted = this.snapshot.retrySessionId === sessionId
    if (wasWanted) this.publish(null)
    return wasWanted
  }

  /** The chat itself where it may be loaded now, or else null. */
  getLoadTarget(sessionId: string): string | null {
    return this.snapshot.retrySessionId === sessionId || !this.isRecoveryRequired(sessionId) ? sessionId : null
  }

  /** It was put away without being loaded. */
  completeArchive(sessionId: string): void {
    getDefaultStore().set(currentSessionIdAtom, currentId => (currentId === sessionId ? null : currentId))
    this.settle(sessionId)
  }

  /** These are gone. */
  forget(sessionIds: readonly string[]): void {
    for (const id of sessionIds) this.abandon(id)
    changeFailedSessionIds(ids => ids.filter(id => !sessionIds.includes(id)))
    const { retrySessionId } = this.snapshot
    this.publish(retrySessionId !== null && sessionIds.includes(retrySessionId) ? null : retrySessionId)
  }

  private publish(retrySessionId = this.snapshot.retrySessionId): void {
    this.snapshot = { retrySessionId, revision: this.snapshot.revision + 1 }
    for (const listener of this.listeners) listener()
  }
}

export const sessionStartupRecovery = new SessionStartupRecoveryCoordinator()

// People may close the window, or load it anew, before a chat is there: nothing is wrong with it then.
beforeClosing(sessionStartupRecovery.abandonAll)

function isRecoverableSessionId(sessionId: string): boolean {
  return sessionId !== '' && sessionId !== NEW_SESSION
}

function readInflightSessionId(): string | null {
  return readLocally(INFLIGHT_KEY, AttemptSchema)?.sessionId ?? null
}

function readFailedSessionIds(): string[] {
  return readLocally(FAILED_KEY, FailedSchema) ?? []
}

function changeFailedSessionIds(change: (ids: string[]) => string[]): void {
  const before = readFailedSessionIds()
  const ids = change(before)
  if (ids.length !== before.length) keepLocally(FAILED_KEY, ids)
}
