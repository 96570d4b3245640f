/**
 * Which replies are being written at this moment, which are being stopped, and whose stop has failed: the one place to
 * ask. Nothing here outlives the page, and a stop ends with the reply, the chat or the work that it is for.
 *
 * Each run of a reply has an abort controller of its own, by which it is known: whoever passes the entry that it got
 * acts on that run only, and never on a newer run of the same message.
 */

import { StopOperations } from './stop-operations'

export type GenerationPhase = 'preparing' | 'streaming' | 'paused' | 'stopping'

/** A change makes a new entry, so that screens can compare. */
export interface GenerationEntry {
  readonly sessionId: string
  readonly messageId: string
  readonly phase: GenerationPhase
  readonly abortController: AbortController
}

/** A whole chat is being stopped: what starts meanwhile starts aborted. */
export interface SessionStopGate {
  readonly sessionId: string
  readonly token: number
  readonly reason: unknown
}

/** A reply is being set up that has no entry yet. */
export interface PreparationLease {
  readonly sessionId: string
  readonly token: number
}

declare module '../../platform/application' {
  interface RendererApplication {
    generationRuntime: GenerationRuntimeStore
  }
}

export class GenerationRuntimeStore {
  /** As people see them on the stop buttons. */
  readonly stops = new StopOperations(() => this.notify())
  private readonly states = new Map<string, Map<string, GenerationEntry>>()
  private readonly pendingAbortReasons = new Map<string, Map<string, unknown>>()
  private readonly sessionStopGates = new Map<string, SessionStopGate>()
  private nextSessionStopToken = 1
  private readonly preparationLeases = new Map<string, Set<PreparationLease>>()
  private readonly preparationWaiters = new Map<string, Set<() => void>>()
  private nextPreparationToken = 1
  private readonly unsettledStreamDrains = new Map<string, Set<Promise<unknown>>>()
  private readonly listeners = new Set<() => void>()
  private version = 0

  constructor(private readonly createAbortController = () => new AbortController()) {}

  // Runs

  /** The run is aborted from the start when somebody has stopped the reply or the chat before. */
  start(sessionId: string, messageId: string): GenerationEntry {
    const gate = this.sessionStopGates.get(sessionId)
    const hasPendingAbort = this.pendingAbortReasons.get(sessionId)?.has(messageId) ?? false
    const pendingReason = this.takePendingAbort(sessionId, messageId)
    const abortController = this.createAbortController()
    const entry: GenerationEntry = { sessionId, messageId, phase: 'preparing', abortController }
    if (gate || hasPendingAbort) abortController.abort(gate ? gate.reason : pendingReason)
    if (gate) return entry
    this.stops.forgetFailures(sessionId, messageId)

    const earlier = this.select(sessionId, messageId)
    this.forget(earlier)
    this.store(entry)
    for (const run of earlier) run.abortController.abort()
    this.notify()
    return entry
  }

  /** Of one message, or the latest of the chat. */
  get(sessionId: string, messageId?: string): GenerationEntry | undefined {
    const entries = this.states.get(sessionId)
    return messageId === undefined ? entries && [...entries.values()].at(-1) : entries?.get(messageId)
  }

  /** In the order of their start. */
  list(sessionId: string): GenerationEntry[] {
    return [...(this.states.get(sessionId)?.values() ?? [])]
  }

  /** Of all chats. */
  listAll(): GenerationEntry[] {
    return [...this.states.values()].flatMap(ofSession => [...ofSession.values()])
  }

  getActiveMessageIds(sessionId: string): Set<string> {
    return new Set(this.states.get(sessionId)?.keys())
  }

  /** An entry that is being stopped stays so. */
  setPhase(
    sessionId: string,
    messageId: string,
    phase: GenerationPhase,
    expected?: GenerationEntry,
  ): GenerationEntry | undefined {
    const entry = this.find(sessionId, messageId, expected)
    if (!entry || entry.phase === 'stopping') return entry
    return this.replace(entry, { ...entry, phase })
  }

  /** Moves a run to another message. */
  retarget(
    sessionId: string,
    messageId: string,
    nextMessageId: string,
    expected?: GenerationEntry,
  ): GenerationEntry | undefined {
    const entry = this.find(sessionId, messageId, expected)
    if (!entry || entry.phase === 'stopping' || this.get(sessionId, nextMessageId)) return undefined
    return this.replace(entry, { ...entry, messageId: nextMessageId })
  }

  /** The end of a run. One that is paused or being stopped stays until whoever settles that clears it. */
  finishActive(sessionId: string, messageId: string, expected?: GenerationEntry): boolean {
    const entry = this.find(sessionId, messageId, expected)
    if (!entry || entry.phase === 'paused' || entry.phase === 'stopping') return false
    return this.remove([entry])
  }

  /** Removes one entry, or all of the chat, and aborts nothing. */
  clear(sessionId: string, messageId?: string, expected?: GenerationEntry): boolean {
    return this.remove(this.select(sessionId, messageId, expected))
  }

  // Stops

  /** Aborts a run and keeps its entry until the reply is finished in storage. A paused run can't be stopped so. */
  beginStop(
    sessionId: string,
    messageId: string,
    reason: unknown,
    expected?: GenerationEntry,
  ): GenerationEntry | undefined {
    const entry = this.find(sessionId, messageId, expected)
    if (!entry || entry.phase === 'paused') return undefined
    if (entry.phase === 'stopping') return entry
    const stopping: GenerationEntry = { ...entry, phase: 'stopping' }
    this.store(stopping)
    entry.abortController.abort(reason)
    this.notify()
    return stopping
  }

  /** Aborts and forgets one run, or all of the chat. */
  abort(sessionId: string, messageId?: string, reason?: unknown, expected?: GenerationEntry): boolean {
    const entries = this.select(sessionId, messageId, expected)
    const hadPending = messageId === undefined && this.pendingAbortReasons.delete(sessionId)
    for (const { abortController } of entries) abortController.abort(reason)
    if (this.remove(entries)) return true
    if (hadPending) this.notify()
    return hadPending
  }

  /** Aborts the run of a message, or else the next one that starts. */
  requestAbort(sessionId: string, messageId: string, reason: unknown): void {
    if (!this.abort(sessionId, messageId, reason)) this.setPendingAbort(sessionId, messageId, reason)
  }

  /** For a message that is gone: like `requestAbort`, and tells whether there was anything to abort. */
  discard(sessionId: string, messageId: string, reason: unknown): boolean {
    this.stops.clearMessageGenerationStopOperation(sessionId, messageId)
    const hadPending = this.pendingAbortReasons.get(sessionId)?.has(messageId) ?? false
    if (this.abort(sessionId, messageId, reason)) {
      this.takePendingAbort(sessionId, messageId)
      return true
    }
    this.setPendingAbort(sessionId, messageId, reason)
    return hadPending
  }

  /** For a reply whose end is stored: its stop has come to its end too. */
  settle(sessionId: string, messageId: string): void {
    const entry = this.get(sessionId, messageId)
    if (entry?.phase === 'stopping') this.clear(sessionId, messageId, entry)
    this.stops.clearMessageGenerationStopOperation(sessionId, messageId)
  }

  /** For a chat that is gone. */
  forgetSession(sessionId: string, reason: unknown): void {
    this.abort(sessionId, undefined, reason)
    this.clearSessionStop(sessionId)
    this.stops.clearSessionGenerationStopOperations(sessionId)
  }

  beginSessionStop(sessionId: string, reason: unknown): SessionStopGate {
    const gate = { sessionId, token: this.nextSessionStopToken++, reason }
    this.sessionStopGates.set(sessionId, gate)
    this.notify()
    return gate
  }

  /** With a gate given, only while it is the chat's current one. */
  clearSessionStop(sessionId: string, gate = this.sessionStopGates.get(sessionId)): boolean {
    if (!gate || this.sessionStopGates.get(sessionId) !== gate) return false
    this.sessionStopGates.delete(sessionId)
    this.notify()
    return true
  }

  isSessionStopRequested(sessionId: string): boolean {
    return this.sessionStopGates.has(sessionId)
  }

  // Replies that are being set up

  /** None while the chat is being stopped. */
  acquireGenerationPreparationLease(sessionId: string): PreparationLease | undefined {
    if (this.sessionStopGates.has(sessionId)) return undefined
    const lease = { sessionId, token: this.nextPreparationToken++ }
    addTo(this.preparationLeases, sessionId, lease)
    return lease
  }

  releaseGenerationPreparationLease(lease: PreparationLease): boolean {
    const { sessionId } = lease
    const leases = this.preparationLeases.get(sessionId)
    if (!leases?.delete(lease)) return false
    if (leases.size > 0) return true
    this.preparationLeases.delete(sessionId)
    const waiters = this.preparationWaiters.get(sessionId) ?? []
    this.preparationWaiters.delete(sessionId)
    for (const proceed of waiters) proceed()
    return true
  }

  /** Nothing when there is nothing to wait for. */
  waitForGenerationPreparationLeases(sessionId: string): Promise<void> | undefined {
    if (!this.preparationLeases.has(sessionId)) return undefined
    return new Promise(resolve => addTo(this.preparationWaiters, sessionId, resolve))
  }

  // Streams that were left and are still closing

  registerUnsettledStreamDrain(sessionId: string, drain: Promise<unknown>): void {
    const drains = addTo(this.unsettledStreamDrains, sessionId, drain)
    const settle = () => {
      drains.delete(drain)
      if (drains.size === 0 && this.unsettledStreamDrains.get(sessionId) === drains) {
        this.unsettledStreamDrains.delete(sessionId)
      }
    }
    drain.then(settle, settle)
  }

  /** Nothing when there is nothing to wait for. */
  waitForUnsettledStreamDrains(sessionId: string): Promise<unknown> | undefined {
    const drains = this.unsettledStreamDrains.get(sessionId)
    return drains && Promise.allSettled(drains)
  }

  // Watching

  /** `list` and `getActiveMessageIds` give new objects each time: screens compare the version, or an entry. */
  subscribe(listener: () => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  getVersion(): number {
    return this.version
  }

  dispose(): void {
    const entries = this.listAll()
    const changes = entries.length + this.pendingAbortReasons.size + this.sessionStopGates.size
    const waiters = [...this.preparationWaiters.values()].flatMap(ofSession => [...ofSession])
    for (const { abortController } of entries) abortController.abort()
    for (const held of [this.states, this.pendingAbortReasons, this.sessionStopGates, this.preparationLeases]) {
      held.clear()
    }
    for (const proceed of waiters) proceed()
    this.preparationWaiters.clear()
    this.unsettledStreamDrains.clear()
    if (changes > 0) this.notify()
    this.listeners.clear()
  }

  private find(sessionId: string, messageId: string, expected?: GenerationEntry): GenerationEntry | undefined {
    const entry = this.get(sessionId, messageId)
    return expected && entry?.abortController !== expected.abortController ? undefined : entry
  }

  private select(sessionId: string, messageId?: string, expected?: GenerationEntry): GenerationEntry[] {
    if (messageId === undefined) return this.list(sessionId)
    const entry = this.find(sessionId, messageId, expected)
    return entry ? [entry] : []
  }

  private store(entry: GenerationEntry): void {
    const entries = this.states.get(entry.sessionId) ?? new Map<string, GenerationEntry>()
    this.states.set(entry.sessionId, entries.set(entry.messageId, entry))
  }

  private replace(entry: GenerationEntry, next: GenerationEntry): GenerationEntry {
    if (next.messageId !== entry.messageId) this.forget([entry])
    this.store(next)
    this.notify()
    return next
  }

  private remove(entries: readonly GenerationEntry[]): boolean {
    this.forget(entries)
    if (entries.length > 0) this.notify()
    return entries.length > 0
  }

  private forget(entries: readonly GenerationEntry[]): void {
    for (const { sessionId, messageId } of entries) {
      const ofSession = this.states.get(sessionId)
      ofSession?.delete(messageId)
      if (ofSession?.size === 0) this.states.delete(sessionId)
    }
  }

  private setPendingAbort(sessionId: string, messageId: string, reason: unknown): void {
    const reasons = this.pendingAbortReasons.get(sessionId) ?? new Map<string, unknown>()
    this.pendingAbortReasons.set(sessionId, reasons.set(messageId, reason))
  }

  private takePendingAbort(sessionId: string, messageId: string): unknown {
    const reasons = this.pendingAbortReasons.get(sessionId)
    const reason = reasons?.get(messageId)
    reasons?.delete(messageId)
    if (reasons?.size === 0) this.pendingAbortReasons.delete(sessionId)
    return reason
  }

  private notify(): void {
    this.version++
    for (const listener of this.listeners) listener()
  }
}

function addTo<Item>(sets: Map<string, Set<Item>>, key: string, item: Item): Set<Item> {
  const set = sets.get(key) ?? new Set<Item>()
  sets.set(key, set.add(item))
  return set
}
