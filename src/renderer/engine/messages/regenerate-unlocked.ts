// New replies in branches of their own, for code that holds the chat's generation lock.
import { createMessage, type Message } from '../../../shared/session/message'
import { supportsSessionGeneration } from '../../../shared/session/supports-generation'
import { findMessageLocation } from '../../core/session/lookup'
import { rendererApplication } from '../../platform/application'
import { createNewFork } from './branches'
import { insertMessageAfter } from './change-messages'
import { _generateWithoutSessionLock } from './generate-unlocked'
import { lowerForgottenStopGate } from './stop-replies'

export interface RegenerateOptions {
  /** Writes the new reply in place of the usual step. */
  runGenerateMore?: (sessionId: string, anchorId: string) => Promise<void>
}

/** Keeps the reply and what follows as a branch, and has a new one written beside it. */
export async function regenerateInNewForkWithoutSessionLock(
  sessionId: string,
  reply: Message,
  { runGenerateMore = generateReplyBelowWithoutSessionLock }: RegenerateOptions = {},
): Promise<void> {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  if (!session || !supportsSessionGeneration(session.type)) return
  const location = findMessageLocation(session, reply.id)
  const anchor = location?.list.slice(0, location.index).findLast(message => !message.isSummary)
  // Nothing that a branch could start from: the reply itself is written anew.
  if (!anchor) return _generateWithoutSessionLock(sessionId, reply, { operationType: 'regenerate' })
  await createNewFork(sessionId, anchor.id)
  await runGenerateMore(sessionId, anchor.id)
}

/** Adds a reply below a message and writes it. Needs no lock: it may run beside other replies of the chat. */
export async function generateReplyBelowWithoutSessionLock(sessionId: string, anchorId: string): Promise<void> {
  const { generationRuntime } = rendererApplication
  const reply: Message = { ...createMessage('assistant'), generating: true }
  await lowerForgottenStopGate(sessionId)
  const lease = generationRuntime.acquireGenerationPreparationLease(sessionId)
  if (!lease) return
  try {
    await insertMessageAfter(sessionId, reply, anchorId)
  } finally {
    generationRuntime.releaseGenerationPreparationLease(lease)
  }
  await _generateWithoutSessionLock(sessionId, reply, { operationType: 'regenerate' })
}
