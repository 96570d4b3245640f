// Makes room in a long chat: its older messages are summarised, and the chat waits meanwhile.
import { ApiError } from '../../../shared/errors/errors'
import { isHtmlResponse } from '../../../shared/models/call/error-bodies'
import {
  type CompactionRunOptions,
  type CompactionRunResult,
  CompactionService,
} from '../../core/compaction/compaction-service'
import { SessionNotFoundError } from '../../core/session/session-errors'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { dropCompactionUIState, setCompactionUIState } from '../../platform/ui-state/compaction-state'
import { getSessionSettings } from '../sessions/session-settings'
import { getCompactionContext, shouldCompact } from './compaction-policy'
import { generateSummaryWithStream } from './write-summary'

/**
 * compacted can be false in both cases, so success alone tells a run that had nothing to do from
 * one that failed.
 */
export type CompactionOutcome =
  | { success: true; compacted: boolean; alreadyRunning?: true; summaryMessageId?: string }
  | { success: false; compacted: false; error: Error }

/** People read of it where they write, and can try again there. */
export class CompactionFailedError extends Error {
  /**
   * Without this, instances would inherit the name "Error".
   */
  override readonly name = 'CompactionFailedError'
}

/**
 * Spread into each change of status, so that no error, text or summary id of an earlier run stays
 * visible. Stream updates leave it out and pass their text alone.
 */
const BLANK = { error: null, streamingText: '', summaryMessageId: null }

type Options = Pick<CompactionRunOptions, 'force' | 'prompt' | 'pendingMessage'>

/**
 * Unless forced, only when the chat needs it. Never rejects. While it runs the chat takes no messages; when it is
 * deleted meanwhile, the error is a `SessionNotFoundError`.
 */
export async function runCompactionWithUIState(sessionId: string, options: Options = {}): Promise<CompactionOutcome> {
  const deletion = new AbortController()
  // Subscribed before the run starts, so that a deletion during its first steps also aborts it.
  const stopListening = rendererApplication.sessionEvents.subscribe(event => {
    if (event.type !== 'session-will-delete' || !event.ids.includes(sessionId)) return
    deletion.abort(new SessionNotFoundError(sessionId))
  })
  // Set only once work really starts. A call that finds nothing to do must leave the state as it
  // is, since showOutcome would drop it, along with an earlier failure still on display.
  let hasBegun = false
  const result = await compactionService.run(sessionId, {
    ...options,
    signal: deletion.signal,
    onBegin() {
      hasBegun = true
      setCompactionUIState(sessionId, { ...BLANK, status: 'running', prompt: options.prompt })
    },
    onStreamUpdate: streamingText => setCompactionUIState(sessionId, { streamingText }),
  })
  stopListening()
  const outcome = mapResult(result)
  // Comes first because a deleted chat must not get a new "failed" state. A failure before the
  // start is shown too, although hasBegun is still false.
  if (deletion.signal.aborted) dropCompactionUIState(sessionId)
  else if (hasBegun || !outcome.success) showOutcome(sessionId, outcome)
  return outcome
}

/**
 * The arrow functions look up rendererApplication at each call, so this module can load before the
 * application is set.
 */
const compactionService = new CompactionService({
  sessions: {
    getSession: id => rendererApplication.sessionQueryBridge.getSession(id),
    getSessionSettings,
    updateSessionWithMessages: (id, update) =>
      rendererApplication.sessions.updateSessionWithMessages(id, update, { preserveCachedGeneratingMessages: true }),
  },
  settings: { getSettings: () => rendererApplication.settings.getSettings() },
  policy: {
    shouldCompact,
    // Fits the service's three arguments to the policy's four, with the global settings read at
    // the time of the call.
    getCompactionContext: (session, sessionSettings, pendingMessage) =>
      getCompactionContext(session, sessionSettings, rendererApplication.settings.getSettings(), pendingMessage),
  },
  summaries: { generate: generateSummaryWithStream },
  logger: getLogger('compaction'),
  createId: () => crypto.randomUUID(),
})

/**
 * A success without a summary id has nothing to point to, so its state is removed instead of
 * marked "completed".
 */
function showOutcome(sessionId: string, outcome: CompactionOutcome): void {
  if (!outcome.success) setCompactionUIState(sessionId, { ...BLANK, status: 'failed', error: outcome.error.message })
  else if (!outcome.summaryMessageId) dropCompactionUIState(sessionId)
  else setCompactionUIState(sessionId, { ...BLANK, status: 'completed', summaryMessageId: outcome.summaryMessageId })
}

/**
 * A SessionNotFoundError passes through unwrapped, so callers can tell a deleted chat from a
 * failed summary. Other causes become a CompactionFailedError, whose message showOutcome puts on
 * display.
 */
function mapResult(result: CompactionRunResult): CompactionOutcome {
  if (result.success) return result
  const { cause, message } = result.failure
  const error =
    cause instanceof SessionNotFoundError ? cause : new CompactionFailedError(describeFailure(message, cause))
  return { success: false, compacted: false, error }
}

/** With the service's own answer, which tells what can be done. */
function describeFailure(message: string, cause: unknown): string {
  // Only an ApiError carries a body. It goes on a line of its own below the message; an empty one
  // or an HTML page is left out.
  const body = cause instanceof ApiError ? cause.responseBody : undefined
  return body && !isHtmlResponse(body) ? `${message}\n${body}` : message
}
