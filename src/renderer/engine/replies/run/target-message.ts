// The message that a reply is written into.
import type { Message } from '../../../../shared/session/message'
import type { CompactionPoint, Session, SessionType } from '../../../../shared/session/session'
import type { SessionSettings } from '../../../../shared/settings/session-settings'
import type { Settings } from '../../../../shared/settings/settings'
import { findMessageContext, findMessageSourceThread, type MessageLocation } from '../../../core/session/lookup'
import { getModelDisplayName } from '../../../models/settings/model-display-name'

/** Ready for a new reply. What an earlier attempt has left is named, so that it is cleared in storage too. */
export async function initializeTargetMessage(
  message: Message,
  sessionSettings: SessionSettings,
  settings: Settings,
  sessionType: SessionType = 'chat',
): Promise<Message> {
  return {
    ...message,
    aiProvider: sessionSettings.provider,
    modelId: sessionSettings.modelId,
    model: await getModelDisplayName(sessionSettings, settings, sessionType),
    generating: true,
    errorCode: undefined,
    error: undefined,
    errorExtra: undefined,
    finishReason: undefined,
    firstTokenLatency: undefined,
    status: [],
    isStreamingMode: sessionSettings.stream !== false,
  }
}

/** The conversation that leads to the message; null when nothing comes before it. */
export function findTargetMessageIndex(
  session: Session,
  messageId: string,
): { messages: Message[]; index: number } | null {
  const location: MessageLocation | null = findMessageContext(session, messageId)
  return location && location.index > 0 ? { messages: location.list, index: location.index } : null
}

/** The compactions of the thread that holds the message. */
export function getCompactionPointsForTarget(session: Session, messageId: string): CompactionPoint[] | undefined {
  const thread = findMessageSourceThread(session, messageId)
  return thread ? thread.compactionPoints : session.compactionPoints
}
