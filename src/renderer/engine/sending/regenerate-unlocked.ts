// New replies beside or below others, for code that holds the chat's lock.
import { createMessage, type Message } from '../../../shared/session/message'
import { supportsSessionGeneration } from '../../../shared/session/supports-generation'
import { findMessageContext } from '../../core/session/lookup'
import { rendererApplication } from '../../platform/application'
import { createSaveAndResendFork } from '../conversation/branches'
import { insertMessageAfter } from '../conversation/change-messages'
import { _generateWithoutSessionLock, generateNewReplyUnlocked } from '../replies/run/generate-unlocked'

/** Keeps the reply and what follows as a branch, and has a new one written beside it. */
export async function regenerateInNewForkWithoutSessionLock(sessionId: string, reply: Message): Promise<void> {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  if (!session || !supportsSessionGeneration(session.type)) return
  const context = findMessageContext(session, reply.id)
  const hasAnchor = context?.list.slice(0, context.index).some(message => !message.isSummary)
  // Nothing that a branch could start from: the reply itself is written anew.
  if (!hasAnchor) return _generateWithoutSessionLock(sessionId, reply, { operationType: 'regenerate' })
  await generateReplyUnlocked(sessionId, newReply => createSaveAndResendFork(sessionId, reply.id, newReply))
}

/** Adds a reply below a message and writes it. Needs no lock: it may run beside other replies of the chat. */
export function generateReplyBelowWithoutSessionLock(sessionId: string, anchorId: string): Promise<void> {
  return generateReplyUnlocked(sessionId, async reply => {
    await insertMessageAfter(sessionId, reply, anchorId, { showAnchor: true })
    return true
  })
}

/** Writes a reply that `store` adds to the chat. While the chat is being stopped nothing happens. */
export async function generateReplyUnlocked(
  sessionId: string,
  store: (reply: Message) => Promise<boolean>,
): Promise<void> {
  const { generationRuntime } = rendererApplication
  const lease = generationRuntime.acquireGenerationPreparationLease(sessionId)
  if (!lease) return
  const reply: Message = { ...createMessage('assistant'), generating: true }
  const storeWithLease = async () => {
    try {
      return await store(reply)
    } finally {
      generationRuntime.releaseGenerationPreparationLease(lease)
    }
  }
  await generateNewReplyUnlocked(sessionId, reply, storeWithLease, { operationType: 'regenerate' })
}
