/*
 * Decides whether a chat needs compaction, has the covered messages summarised, and stores the
 * summary together with a point that names the last message it covers. A run goes from the check
 * to the context, the boundary, the summary and the commit, and each step can end it with a result
 * instead of an exception. The chat may change while the summary is being written, so the commit
 * looks for the boundary again in the session as it is then. The set of running chats is the only
 * state of the service; everything else comes through its options.
 */
import type { Message } from '../../../shared/session/message'
import type { CompactionPoint, Session } from '../../../shared/session/session'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import type { Settings } from '../../../shared/settings/settings'
import { findLastCompactionBoundaryMessage } from '../session/compaction-boundary'
import { isOutside } from '../session/outside-texts'
import type { SessionMessagesWriter } from '../session/session-writer'
import { flattenToolCallPartsToText } from '../session/tool-calls-as-text'
import { buildCompactionCommitPatch } from './commit-compaction'

export interface CompactionServiceOptions {
  sessions: SessionMessagesWriter & {
    getSession(sessionId: string): Promise<Session | null | undefined>
    /** The chat's settings with the global ones behind them. */
    getSessionSettings(sessionId: string): Promise<SessionSettings>
  }
  settings: { getSettings(): Settings }
  policy: {
    /** Whether the conversation comes close to what the model can read. */
    shouldCompact(request: CompactionPolicyRequest): boolean | Promise<boolean>
    /** What the next request would send, without the pending message. */
    getCompactionContext(
      session: Session,
      sessionSettings: SessionSettings,
      pendingMessage: Message | undefined,
    ): Message[] | Promise<Message[]>
  }
  summaries: { generate(request: SummaryRequest): Promise<SummaryResult> }
  logger?: { log(level: 'warn', message: string, data: Record<string, unknown>): void }
  createId: () => string
  now?: () => number
}

export interface CompactionPolicyRequest {
  sessionId: string
  session: Session
  sessionSettings: SessionSettings
  globalSettings: Settings
  pendingMessage: Message | undefined
}

export interface SummaryRequest {
  sessionId: string
  messages: Message[]
  /** Those that the chat itself stores. */
  sessionSettings: SessionSettings | undefined
  language: Settings['language']
  /** Without one, the default prompt is used. */
  prompt: string | undefined
  /** Receives all of the text so far. */
  onStreamUpdate: ((text: string) => void) | undefined
  signal: AbortSignal | undefined
}

export type SummaryResult = { success: true; summary: string } | { success: false; error: unknown }

export interface CompactionRunOptions {
  /** Compact also when nothing calls for it, or when automatic compaction is off. */
  force?: boolean
  prompt?: string
  /** About to be sent, and not yet stored. */
  pendingMessage?: Message
  /** Called once it is sure that the conversation is to be compacted. */
  onBegin?: () => void
  onStreamUpdate?: (text: string) => void
  /** Ends the run as failed, even when the summary is never answered. */
  signal?: AbortSignal
}

/**
 * Success alone does not mean that anything changed: callers have to look at compacted, and only
 * when it is true is there a summary id.
 */
export type CompactionRunResult =
  | { success: true; compacted: true; summaryMessageId: string }
  | { success: true; compacted: false; alreadyRunning?: true }
  | { success: false; compacted: false; failure: CompactionFailure }

export interface CompactionFailure {
  code: 'session_not_found' | 'no_messages' | 'summary_failed' | 'update_failed'
  message: string
  cause?: unknown
}

/**
 * This object and the next are shared by all runs that end this way, so callers must not change
 * them.
 */
const NOTHING_DONE: CompactionRunResult = { success: true, compacted: false }
const ALREADY_RUNNING: CompactionRunResult = { success: true, compacted: false, alreadyRunning: true }
const SUMMARY_FAILED = 'Failed to generate summary'

/** Replaces the older part of a conversation by a summary when it outgrows the model. One run a chat at a time. */
export class CompactionService {
  /**
   * Ids of the chats being compacted, held in memory by this one instance. A second instance would
   * not see them, and the two could compact the same chat at once.
   */
  private readonly running = new Set<string>()

  constructor(private readonly options: CompactionServiceOptions) {}

  isInProgress(sessionId: string): boolean {
    return this.running.has(sessionId)
  }

  /**
   * Answers false for a chat that is gone, has automatic compaction off or has no model; only then
   * are the merged settings loaded and the policy asked. Changes nothing, so it can be called
   * outside a run.
   */
  async needsCompaction(sessionId: string, pendingMessage?: Message): Promise<boolean> {
    const { sessions, settings, policy } = this.options
    const session = await sessions.getSession(sessionId)
    if (!session) return false
    const globalSettings = settings.getSettings()
    if (!isAutoCompactionEnabled(session.settings, globalSettings) || !hasModel(session, globalSettings)) return false
    const sessionSettings = await sessions.getSessionSettings(sessionId)
    return policy.shouldCompact({ sessionId, session, sessionSettings, globalSettings, pendingMessage })
  }

  /** Never rejects: every failure is in the result. */
  async run(sessionId: string, options: CompactionRunOptions = {}): Promise<CompactionRunResult> {
    // Spares a second caller the whole check. It is not enough alone, because the check below
    // waits and another run can begin in that time.
    if (this.running.has(sessionId)) return ALREADY_RUNNING
    try {
      if (!options.force && !(await this.needsCompaction(sessionId, options.pendingMessage))) return NOTHING_DONE
      if (this.running.has(sessionId)) return ALREADY_RUNNING // Another run started during the check.
      // Nothing is awaited between the last look at the set and this line, so two runs cannot both
      // get past it. A forced run gets here without waiting at all.
      this.running.add(sessionId)
      try {
        // Called with the chat already marked as running. If it throws, the mark is still taken
        // away and the run ends as update_failed.
        options.onBegin?.()
        // The await matters: without it the mark would go as soon as compact first waits, and a
        // rejection would slip past the catch below.
        return await this.compact(sessionId, options)
      } finally {
        this.running.delete(sessionId)
      }
    } catch (error) {
      // Takes in whatever was thrown on the way, so a summary request that rejects ends here as
      // update_failed, while one that answers with success false becomes summary_failed.
      return fail('update_failed', error instanceof Error ? error.message : String(error), error)
    }
  }

  private async compact(sessionId: string, options: CompactionRunOptions): Promise<CompactionRunResult> {
    const { sessions, settings, policy, createId, now = Date.now } = this.options
    // Loaded anew, as the chat may have changed during the check, and a forced run has not loaded
    // it yet.
    const session = await sessions.getSession(sessionId)
    if (!session) return fail('session_not_found', 'Session not found')
    const globalSettings = settings.getSettings()
    // A forced run skips needsCompaction, so the model has to be checked here too.
    if (!hasModel(session, globalSettings)) return NOTHING_DONE

    const sessionSettings = await sessions.getSessionSettings(sessionId)
    const context = await policy.getCompactionContext(session, sessionSettings, options.pendingMessage)
    const boundary = findLastCompactionBoundaryMessage(context)
    if (!boundary) return fail('no_messages', 'No messages to compact')

    // The slice includes the boundary itself: with y1 u1 a1 s1 and the boundary a1, indexOf gives
    // 2 and the first three messages are sent. indexOf compares by identity, so the boundary must
    // be the very object from the context; a copy would give -1 and an empty list.
    const answer = await this.summarise({
      sessionId,
      messages: flattenToolCallPartsToText(context.slice(0, context.indexOf(boundary) + 1)),
      sessionSettings: session.settings,
      language: globalSettings.language,
      prompt: options.prompt?.trim() || globalSettings.compactionPrompt,
      onStreamUpdate: options.onStreamUpdate,
      signal: options.signal,
    })
    if (!answer.success) {
      // An error that is no Error, or has no message, gets the general text; the original value
      // stays available as the cause.
      const message = answer.error instanceof Error ? answer.error.message : ''
      return fail('summary_failed', message || SUMMARY_FAILED, answer.error)
    }
    // An answer without text must not take the place of real messages, so it fails before anything
    // is stored.
    if (!answer.summary) return fail('summary_failed', SUMMARY_FAILED)

    const time = now()
    // The mark for texts of others depends on the whole context, including what stands after the
    // boundary, so it can be set for a text that the summary does not cover.
    const summary: Message = {
      id: createId(),
      role: 'assistant',
      contentParts: [{ type: 'text', text: answer.summary }],
      timestamp: time,
      isSummary: true,
      ...(context.some(isOutside) && { isToldByOthers: true }),
    }
    const point = { summaryMessageId: summary.id, boundaryMessageId: boundary.id, createdAt: time }
    const committed = await this.commit(sessionId, summary, point)
    // A lost boundary counts as nothing done, not as a failure.
    return committed ? { success: true, compacted: true, summaryMessageId: summary.id } : NOTHING_DONE
  }

  /** A request that is never answered must not keep the chat waiting, so an abort counts as the answer. */
  private summarise(request: SummaryRequest): Promise<SummaryResult> {
    const { signal } = request
    if (!signal) return this.options.summaries.generate(request)
    return new Promise((resolve, reject) => {
      // Resolves instead of rejecting, so that an abort is reported as summary_failed with the
      // signal's reason as its cause, and not as update_failed.
      const abort = () => resolve({ success: false, error: signal.reason })
      // A signal that has already been aborted fires no further event, so it is checked first, and
      // no request is made.
      if (signal.aborted) return abort()
      signal.addEventListener('abort', abort, { once: true })
      // Takes the listener off once the request settles, so that a signal used for many runs does
      // not gather them. An answer that comes after an abort has no effect, as the promise is
      // already settled.
      const answer = this.options.summaries.generate(request).finally(() => signal.removeEventListener('abort', abort))
      answer.then(resolve, reject)
    })
  }

  /** False when the boundary was removed while the summary was written. */
  private async commit(sessionId: string, summary: Message, point: CompactionPoint): Promise<boolean> {
    let committed = false
    await this.options.sessions.updateSessionWithMessages(sessionId, session => {
      // Passes through the writer to the catch in run, which reports it as update_failed.
      if (!session) throw new Error('Session not found during update')
      const next = buildCompactionCommitPatch(session, summary, point)
      committed = next !== null
      // Without a boundary the session goes back as it came, with neither the summary nor its
      // point.
      return next ?? session
    })
    if (!committed) this.warnOfLostBoundary(sessionId, point.boundaryMessageId)
    return committed
  }

  private warnOfLostBoundary(sessionId: string, boundaryMessageId: string): void {
    // Were the logger's error let through, run would report an abandoned compaction as
    // update_failed.
    try {
      this.options.logger?.log(
        'warn',
        'Compaction boundary message disappeared during summary streaming; compaction abandoned',
        { sessionId, boundaryMessageId },
      )
    } catch {
      // The run itself went well.
    }
  }
}

export function isAutoCompactionEnabled(
  sessionSettings: Pick<SessionSettings, 'autoCompaction'> | undefined,
  globalSettings: Partial<Pick<Settings, 'autoCompaction'>>,
): boolean {
  // Only a missing value falls through, so false in the chat wins over true in the global
  // settings. With neither set, compaction is on.
  return sessionSettings?.autoCompaction ?? globalSettings.autoCompaction ?? true
}

/**
 * Either the chat's own model or a global default is enough.
 */
function hasModel(session: Session, globalSettings: Settings): boolean {
  return Boolean(session.settings?.modelId || globalSettings.defaultChatModel?.model)
}

function fail(code: CompactionFailure['code'], message: string, cause?: unknown): CompactionRunResult {
  return { success: false, compacted: false, failure: { code, message, cause } }
}
