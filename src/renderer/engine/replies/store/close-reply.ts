import type { Session } from '../../../../shared/session/session'
import { closeLeftReply, isBlankGenerationPlaceholder } from '../../../core/session/ended-replies'
import { findMessage } from '../../../core/session/lookup'
import { applyMessageRemoval } from '../../../core/session/remove-message'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { removeMessage } from '../../conversation/remove-message'
import { persistStreamingMessage, storeShownSoon } from './streaming-persistence'

const log = getLogger('generation-service')

/**
 * A reply that nobody writes any more must not stay marked as being written: the chat would take no further message. One
 * that was stopped before its first word leaves no trace.
 */
export async function closeAbandonedReply(sessionId: string, messageId: string): Promise<void> {
  const { sessionQueryBridge, generationRuntime } = rendererApplication
  let isBlank = false
  try {
    const session = await sessionQueryBridge.getSession(sessionId)
    const message = session && findMessage(session, messageId)
    if (!message || generationRuntime.get(sessionId, messageId)) return
    isBlank = isBlankGenerationPlaceholder(message)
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
    if (isBlank) {
      const remove = (shown: Session) => applyMessageRemoval(shown, sessionId, messageId)
      sessionQueryBridge.updateSessionCache(sessionId, remove)
    }
    storeShownSoon(sessionId)
    log.error('A reply could not be closed:', error)
  }
}
