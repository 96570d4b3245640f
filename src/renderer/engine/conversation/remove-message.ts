import { findMessage } from '../../core/session/lookup'
import { rendererApplication } from '../../platform/application'
import { clearMessageGenerationStopOperation } from '../../platform/reply-stops/stop-operations'
import { releaseFilesAfter } from '../attachments/long-files'
import { guardSessionAction } from './session-guard'

/** Removes a message from wherever it stands, and with it a reply that is being written into it. */
export async function removeMessage(sessionId: string, messageId: string): Promise<void> {
  const { sessions, sessionQueryBridge, generationRuntime } = rendererApplication
  const session = await sessionQueryBridge.getSession(sessionId)
  const message = session && findMessage(session, messageId)
  if (!message) return
  if (message.isSummary && !(await guardSessionAction(sessionId, 'delete-summary'))) return
  const discardReply = () => {
    generationRuntime.discard(sessionId, messageId, 'message-deleted')
    clearMessageGenerationStopOperation(sessionId, messageId)
  }
  await releaseFilesAfter(sessionId, () => sessions.removeMessage(sessionId, messageId, discardReply))
}
