/**
 * Stopping replies, in whatever state they are: being prepared, being written, ending by themselves, or left over from
 * an earlier run of the program. A reply that is paused waits for the user and is left alone.
 *
 * The model is left at once. What follows, finishing the reply in storage, happens one stop after the other.
 */
import type { Message } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import { finishAbortedGeneration, isBlankGenerationPlaceholder } from '../../../core/session/ended-replies'
import { findMessage } from '../../../core/session/lookup'
import { getCurrentConversationMessages } from '../../../core/session/reachable-messages'
import { rendererApplication } from '../../../platform/application'
import { removeMessage } from '../../conversation/remove-message'
import { getSessionLockStateNow } from '../../conversation/session-guard'
import type { GenerationEntry, GenerationRuntimeStore } from '../running-replies'
import { flushStreamingCache, persistStreamingMessage } from '../store/streaming-persistence'
import { isSessionStopping, serializeSessionStop } from './stop-queue'

/** Stops one reply; resolves when it is finished in storage. */
export async function stopMessageGeneration(
  sessionId: string,
  messageId: string,
  stoppedAt = Date.now(),
): Promise<void> {
  const { generationRuntime: runtime, sessionQueryBridge } = rendererApplication
  if (runtime.get(sessionId, messageId)?.phase === 'paused') return
  let stopped = runtime.beginStop(sessionId, messageId, stoppedAt)
  flushStreamingCache(sessionId)

  await serializeSessionStop(sessionId, async () => {
    const session = await sessionQueryBridge.getSession(sessionId)
    if (session && findMessage(session, messageId)?.generating) {
      // Meanwhile the message may have got a newer run, or have none that could be stopped.
      const current = runtime.get(sessionId, messageId)
      if (current?.phase === 'paused') return
      if (current) stopped = runtime.beginStop(sessionId, messageId, stoppedAt)
      else runtime.requestAbort(sessionId, messageId, stoppedAt)
      await finalizeMessages(session, [messageId], stoppedAt)
    }
    if (stopped) runtime.clear(sessionId, messageId, stopped)
  })
}

/** Stops every reply of a chat, also those that are only being set up. */
export async function stopAllMessageGenerations(sessionId: string, stoppedAt = Date.now()): Promise<void> {
  const { generationRuntime: runtime, sessionQueryBridge } = rendererApplication
  const gate = runtime.beginSessionStop(sessionId, stoppedAt)
  const beingSetUp = runtime.waitForGenerationPreparationLeases(sessionId)
  const stopped = new Map<string, GenerationEntry>()
  const stopRuns = () => {
    for (const entry of beginStops(runtime, sessionId, stoppedAt)) stopped.set(entry.messageId, entry)
  }
  stopRuns()
  flushStreamingCache(sessionId)

  await serializeSessionStop(sessionId, async () => {
    await beingSetUp
    stopRuns()
    const session = await sessionQueryBridge.getSession(sessionId)
    if (session) {
      stopRuns()
      const left = getCurrentConversationMessages(session).filter(
        ({ id, role, generating }) => role === 'assistant' && generating && !runtime.get(sessionId, id),
      )
      for (const { id } of left) runtime.requestAbort(sessionId, id, stoppedAt)
      await finalizeMessages(session, [...stopped.keys(), ...left.map(({ id }) => id)], stoppedAt)
    }
    for (const entry of stopped.values()) runtime.clear(sessionId, entry.messageId, entry)
    runtime.clearSessionStop(sessionId, gate)
  })
}

/**
 * A stop that could not store its replies leaves the chat closed, so that the user can repeat it. When nothing is left
 * to stop, nobody can: whoever asks for the next reply opens the chat again.
 */
export async function lowerForgottenStopGate(sessionId: string): Promise<void> {
  const { generationRuntime: runtime } = rendererApplication
  if (!runtime.isSessionStopRequested(sessionId) || isSessionStopping(sessionId)) return
  if ((await getSessionLockStateNow(sessionId))?.anyReplyGenerating || isSessionStopping(sessionId)) return
  for (const entry of runtime.list(sessionId)) {
    if (entry.phase === 'stopping') runtime.clear(sessionId, entry.messageId, entry)
  }
  runtime.clearSessionStop(sessionId)
}

function beginStops(runtime: GenerationRuntimeStore, sessionId: string, stoppedAt: number): GenerationEntry[] {
  return runtime.list(sessionId).flatMap(({ messageId }) => runtime.beginStop(sessionId, messageId, stoppedAt) ?? [])
}

/** Finishes replies that are marked as being written: with what had arrived, or without a trace when that is nothing. */
async function finalizeMessages(session: Session, messageIds: readonly string[], stoppedAt: number): Promise<void> {
  const messages = messageIds.flatMap(id => findMessage(session, id) ?? []).filter(message => message.generating)
  const finishing = messages.map((message: Message) =>
    isBlankGenerationPlaceholder(message)
      ? removeMessage(session.id, message.id)
      : persistStreamingMessage(session.id, finishAbortedGeneration(message, message.contentParts, stoppedAt), {
          refreshCounting: true,
        }),
  )
  const outcomes = await Promise.allSettled(finishing)
  const failures = outcomes.flatMap(outcome => (outcome.status === 'rejected' ? [outcome.reason] : []))
  if (failures.length > 0) throw new AggregateError(failures, 'Failed to persist one or more stopped generations')
}
