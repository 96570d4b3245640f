/**
 * Stopping replies, in whatever state they are: being prepared, being written, ending by themselves, or left over from
 * an earlier run of the program. A reply that is paused waits for the user and is left alone.
 *
 * The model is left at once. What follows, finishing the reply in storage, happens one stop after the other. A stop that
 * can't store its replies has failed, but leaves nothing behind: people see the replies ended, and repeat the stop.
 */
import type { Message } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import { finishAbortedGeneration, isBlankGenerationPlaceholder } from '../../../core/session/ended-replies'
import { findMessage } from '../../../core/session/lookup'
import { getCurrentConversationMessages } from '../../../core/session/reachable-messages'
import { rendererApplication } from '../../../platform/application'
import { removeMessage } from '../../conversation/remove-message'
import type { GenerationEntry } from '../../running/running-replies'
import { closeAbandonedReply } from '../store/close-reply'
import { flushStreamingCache, persistStreamingMessage } from '../store/streaming-persistence'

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

  await runtime.stops.serializeSessionStop(sessionId, async () => {
    try {
      const session = await sessionQueryBridge.getSession(sessionId)
      if (!session || !findMessage(session, messageId)?.generating) return
      if (runtime.get(sessionId, messageId)?.phase === 'paused') return
      // Meanwhile the message may have got a newer run.
      stopped = runtime.beginStop(sessionId, messageId, stoppedAt) ?? stopped
      await finalizeMessages(session, [messageId], stoppedAt)
    } finally {
      if (stopped) runtime.clear(sessionId, messageId, stopped)
      await closeAbandonedReply(sessionId, messageId)
    }
  })
}

/** Stops every reply of a chat, also those that are only being set up. */
export async function stopAllMessageGenerations(sessionId: string, stoppedAt = Date.now()): Promise<void> {
  const { generationRuntime: runtime, sessionQueryBridge } = rendererApplication
  const gate = runtime.beginSessionStop(sessionId, stoppedAt)
  const beingSetUp = runtime.waitForGenerationPreparationLeases(sessionId)
  const stopped = new Map<string, GenerationEntry>()
  const stopRuns = () => {
    for (const { messageId } of runtime.list(sessionId)) {
      const entry = runtime.beginStop(sessionId, messageId, stoppedAt)
      if (entry) stopped.set(messageId, entry)
    }
  }
  stopRuns()
  flushStreamingCache(sessionId)

  await runtime.stops.serializeSessionStop(sessionId, async () => {
    const messageIds = new Set<string>()
    try {
      await beingSetUp
      stopRuns()
      const session = await sessionQueryBridge.getSession(sessionId)
      if (!session) return
      stopRuns()
      for (const id of stopped.keys()) messageIds.add(id)
      // Also those that nobody writes.
      for (const { id, role, generating } of getCurrentConversationMessages(session)) {
        if (role === 'assistant' && generating && !runtime.get(sessionId, id)) messageIds.add(id)
      }
      await finalizeMessages(session, [...messageIds], stoppedAt)
    } finally {
      for (const entry of stopped.values()) runtime.clear(sessionId, entry.messageId, entry)
      runtime.clearSessionStop(sessionId, gate)
      for (const id of messageIds) await closeAbandonedReply(sessionId, id)
    }
  })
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
