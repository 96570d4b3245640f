// What people decide on tool calls: on those that wait for them, and on those that a failed reply has left.
import type { Message, MessageToolCallPart } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { isApprovalPauseReason } from '../../core/pauses/approvals'
import { beginToolCalls, denyToolCalls, findCallsToContinue, stopToolCalls } from '../../core/pauses/settle-tool-calls'
import {
  findLastRetryableToolCallPart,
  findToolCallPart,
  getToolCallParts,
  hasPausedToolCallPart,
  keepContentPartsThroughToolCall,
} from '../../core/pauses/tool-call-parts'
import { findMessage } from '../../core/session/lookup'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { modifyMessage } from '../conversation/change-messages'
import { guardSessionAction } from '../conversation/session-guard'
import type { ToolCallsToRun } from '../replies/generation-dependencies'
import { currentGenerationService } from '../replies/run/current-service'
import { _generateWithoutSessionLock } from '../replies/run/generate-unlocked'
import { trackApproval, trackLimitAction } from '../replies/run/work-mode-events'
import { withSessionGenerationLock } from './session-lock'

const log = getLogger('generation-service')

/** Lets the call run, with all others that wait at the limit, and the reply go on. */
export function continuePausedToolCall(
  sessionId: string,
  messageId: string,
  toolCallId: string,
  { isCounted = true } = {},
): Promise<void> {
  return settlePaused(sessionId, messageId, toolCallId, (message, part, session) => {
    const isApproval = isApprovalPauseReason(part.pauseReason)
    if (isApproval) trackApproval('approve', part, session)
    else if (isCounted) trackLimitAction('continue')
    const parts = findCallsToContinue(message, part)
    // What runs after the limit may still have to be allowed.
    const toolCalls = { parts, approvedId: isApproval ? toolCallId : undefined }
    return goOn(sessionId, beginToolCalls(message, parts), toolCalls)
  })
}

/** Refuses the call. After a denial the model answers; at the limit the reply ends here. */
export function stopPausedToolCall(sessionId: string, messageId: string, toolCallId: string): Promise<void> {
  return settlePaused(sessionId, messageId, toolCallId, async (message, part, session) => {
    if (isApprovalPauseReason(part.pauseReason)) {
      trackApproval('deny', part, session)
      return goOn(sessionId, denyToolCalls(message, part))
    }
    trackLimitAction('stop')
    const stopped = stopToolCalls(message, part)
    await modifyMessage(sessionId, stopped, { refreshCounting: true })
    if (!hasPausedToolCallPart(stopped)) rendererApplication.generationRuntime.clear(sessionId, messageId)
    currentGenerationService.dependencies.queue.wake(sessionId)
  })
}

/** Nobody is asked at the limit any more, in this chat or in all. Resolves when that is stored; the reply goes on. */
export async function disableToolCallLimitPauseAndContinue(
  sessionId: string,
  messageId: string,
  toolCallId: string,
  scope: 'global' | 'session',
): Promise<void> {
  const { settings, sessions } = rendererApplication
  trackLimitAction(scope === 'global' ? 'disable_global' : 'disable_session')
  try {
    if (scope === 'global') settings.updateSettings({ pauseOnToolCallLimit: false })
    await sessions.updateSession(sessionId, session => {
      const { pauseOnToolCallLimit: _, ...others } = session.settings ?? {}
      return { ...session, settings: scope === 'global' ? others : { ...others, pauseOnToolCallLimit: false } }
    })
  } finally {
    continuePausedToolCall(sessionId, messageId, toolCallId, { isCounted: false }).catch(error =>
      log.error('Failed to continue the paused tool call', error),
    )
  }
}

/**
 * Goes on from the last tool call of a reply that the service has broken off. Calls that never came to their end run
 * again, and ask people again where they have to.
 */
export function retryFromLastToolCallAfterApiError(
  sessionId: string,
  messageId: string,
  toolCallId: string,
): Promise<void> {
  return settle(sessionId, messageId, toolCallId, async (message, part) => {
    if (part !== findLastRetryableToolCallPart(message)) return
    if (!(await guardSessionAction(sessionId, 'regenerate'))) return
    const kept = { ...message, contentParts: keepContentPartsThroughToolCall(message, toolCallId) }
    const parts = getToolCallParts(kept).filter(({ state }) => state === 'call')
    await goOn(sessionId, beginToolCalls(kept, parts), parts.length > 0 ? { parts } : undefined)
  })
}

type Decision = (message: Message, part: MessageToolCallPart, session: Session) => Promise<void>

/** A second click finds the call settled, and does nothing. */
function settlePaused(sessionId: string, messageId: string, toolCallId: string, decide: Decision): Promise<void> {
  return settle(sessionId, messageId, toolCallId, async (message, part, session) => {
    if (part.state === 'paused') await decide(message, part, session)
  })
}

async function settle(sessionId: string, messageId: string, toolCallId: string, decide: Decision): Promise<void> {
  const { generationRuntime } = rendererApplication
  const run = generationRuntime.get(sessionId, messageId)
  const isBehindRun = run !== undefined && run.phase !== 'paused' && run.phase !== 'stopping'
  await withSessionGenerationLock(sessionId, async () => {
    if (isBehindRun && run.abortController.signal.aborted) return // The stop was meant for both.
    const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
    const message = session && findMessage(session, messageId)
    const part = message && findToolCallPart(message, toolCallId)
    if (part) await decide(message, part, session)
  })
}

function goOn(sessionId: string, message: Message, toolCalls?: ToolCallsToRun): Promise<void> {
  return _generateWithoutSessionLock(sessionId, message, {
    operationType: 'regenerate',
    appendToMessage: true,
    toolCalls,
  })
}
