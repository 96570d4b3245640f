// The ways into the writing of replies for code that holds the chat's lock.
import type { Message } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import { supportsSessionGeneration } from '../../../../shared/session/supports-generation'
import { closeLeftReply, isBlankGenerationPlaceholder } from '../../../core/session/ended-replies'
import { findMessage } from '../../../core/session/lookup'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { removeMessage } from '../../conversation/remove-message'
import type { GenerationOptions } from '../generation-dependencies'
import { persistStreamingMessage } from '../store/streaming-persistence'
import { currentGenerationService } from './current-service'

const log = getLogger('generation-service')

/** Writes a reply into a message of the chat; resolves when that has come to its end, whatever end that is. */
export async function _generateWithoutSessionLock(
  sessionId: string,
  message: Message,
  options?: GenerationOptions,
): Promise<void> {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  if (!session || !supportsSessionGeneration(session.type)) return
  // Whoever archives it just now has stopped the reply before.
  if (!options?.entry?.abortController.signal.aborted) await bringBackToList(session)
  const messageIds = [message.id]
  const onContinued = (id: string) => void messageIds.push(id)
  try {
    await currentGenerationService.orchestrate(sessionId, message, { ...options, onContinued })
  } finally {
    for (const id of messageIds) await closeAbandonedReply(sessionId, id)
  }
}

/** Whoever goes on with an archived chat wants it back: nothing may be written where nobody sees it. */
export async function bringBackToList({ id, archivedAt }: Session): Promise<void> {
  if (archivedAt !== undefined) await rendererApplication.sessions.restoreSession(id)
}

/**
 * Writes a reply that is new to the chat. `store` adds it, in one update with all else that the same click changes:
 * between two updates people could turn to another branch. It gives false when there is nothing to be written.
 */
export async function generateNewReplyWithoutSessionLock(
  sessionId: string,
  reply: Message,
  store: () => Promise<boolean>,
  options: GenerationOptions,
): Promise<void> {
  const { generationRuntime } = rendererApplication
  const entry = generationRuntime.start(sessionId, reply.id)
  let isStored = false
  try {
    isStored = await store()
  } finally {
    if (!isStored) {
      generationRuntime.finishActive(sessionId, reply.id, entry)
      await closeAbandonedReply(sessionId, reply.id)
    }
  }
  if (isStored) await _generateWithoutSessionLock(sessionId, reply, { ...options, entry })
}

/**
 * A reply that nobody writes any more must not stay marked as being written: the chat would take no further message. One
 * that was stopped before its first word leaves no trace.
 */
export async function closeAbandonedReply(sessionId: string, messageId: string): Promise<void> {
  const { sessionQueryBridge, sessionWrites, generationRuntime } = rendererApplication
  try {
    const session = await sessionQueryBridge.getSession(sessionId)
    const message = session && findMessage(session, messageId)
    if (!message || generationRuntime.get(sessionId, messageId)) return
    const isBlank = isBlankGenerationPlaceholder(message)
    if (!message.generating) {
      if (isBlank && message.finishReason === 'canceled') await removeMessage(sessionId, messageId)
      return
    }
    const closed = closeLeftReply(message)
    // Should the storage fail, the user can go on all the same, and it is stored once there is room.
    await sessionQueryBridge.updateMessageCache(sessionId, messageId, closed)
    if (isBlank) await removeMessage(sessionId, messageId)
    else await persistStreamingMessage(sessionId, closed, { refreshCounting: true })
  } catch (error) {
    sessionWrites.discardHeldSession(sessionId)
    const shown = sessionQueryBridge.getCachedSession(sessionId)
    if (shown) sessionWrites.writeSoon(shown)
    log.error('A reply could not be closed:', error)
  }
}
