// The ways into the writing of replies for code that holds the chat's lock.
import type { Message } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import { supportsSessionGeneration } from '../../../../shared/session/supports-generation'
import { rendererApplication } from '../../../platform/application'
import { findNewChatModel } from '../../sessions/new-chat-model'
import type { GenerationOptions } from '../generation-dependencies'
import { closeAbandonedReply } from '../store/close-reply'
import { currentGenerationService } from './current-service'

/** Writes a reply into a message of the chat; resolves when that has come to its end, whatever end that is. */
export async function _generateWithoutSessionLock(
  sessionId: string,
  message: Message,
  options?: GenerationOptions,
): Promise<void> {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  if (!session || !supportsSessionGeneration(session.type)) return
  // Whoever archives it just now has stopped the reply before.
  if (!options?.entry?.abortController.signal.aborted) await prepareChat(session)
  const messageIds = [message.id]
  const onContinued = (id: string) => void messageIds.push(id)
  try {
    await currentGenerationService.orchestrate(sessionId, message, { ...options, onContinued })
  } finally {
    for (const id of messageIds) await closeAbandonedReply(sessionId, id)
  }
}

/**
 * Whoever goes on with an archived chat wants it back: nothing may be written where nobody sees it. And a chat without a
 * model keeps the one that it goes on with.
 */
export async function prepareChat({ id, archivedAt, settings }: Session): Promise<void> {
  const { sessions } = rendererApplication
  if (archivedAt !== undefined) await sessions.restoreSession(id)
  if (settings?.provider && settings.modelId) return
  const model = await findNewChatModel()
  if (!model) return
  await sessions.updateSession(id, ({ settings }) => {
    const hasModel = settings?.provider && settings.modelId // or people have just chosen one
    return { settings: hasModel ? settings : { ...settings, ...model } }
  })
}

/**
 * Writes a reply that is new to the chat. `store` adds it, in one update with all else that the same click changes:
 * between two updates people could turn to another branch. It gives false when there is nothing to be written.
 */
export async function generateNewReplyUnlocked(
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
