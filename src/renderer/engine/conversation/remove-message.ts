import { findMessage } from '../../core/session/lookup'
import { rendererApplication } from '../../platform/application'
import { releaseFilesAfter } from '../attachments/long-files'
import { guardSessionAction } from './session-guard'

/** Removes a message from wherever it stands, and with it a reply that is being written into it. */
export async function removeMessage(sessionId: string, messageId: string): Promise<void> {
  const { sessions, sessionQueryBridge, generationRuntime } = rendererApplication
  const session = await sessionQueryBridge.getSession(sessionId)
  const message = session && findMessage(session, messageId)
  if (!message) return
  if (message.isSummary && !(await guardSessionAction(sessionId, 'delete-summary'))) return
  const discardReply = () => void generationRuntime.discard(sessionId, messageId, 'message-deleted')
  await releaseFilesAfter(sessionId, () => sessions.removeMessage(sessionId, messageId, discardReply))
}
