import type { Message } from '../../../shared/session/message'

/** Whether a message is sent to a model as part of the conversation. */
export function isContextEligibleMessage(message: Message): boolean {
  return !message.generating && !message.isForkMarker
}

/** The last message that a summary may cover. */
export function findLastCompactionBoundaryMessage(messages: readonly Message[]): Message | undefined {
  return messages.findLast(
    message => isContextEligibleMessage(message) && !message.isSummary && message.role !== 'system',
  )
}
