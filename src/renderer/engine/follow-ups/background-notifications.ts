import type { MessageBackgroundTask } from '../../../shared/session/message'
import { getLogger } from '../../platform/logging/logger'

/** Stands in for the follow-ups, which chats don't have yet: the model hears nothing of a task that has ended. */
export function queueBackgroundTaskNotification(
  sessionId: string,
  originToolCallId: string,
  notification: MessageBackgroundTask,
): void {
  getLogger('follow-ups').info(`${notification.id} has ended (${sessionId}, ${originToolCallId})`)
}
