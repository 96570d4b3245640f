// The last user message and its reply, which the chat shows as one group.
import type { Message } from '../../../shared/session/message'

/** The index of the last user message, or -1 when something other than a reply follows it. */
export function findGroupedLastTurnStart(messages: readonly Message[]): number {
  const index = messages.findLastIndex(message => message.role === 'user')
  const next = messages[index + 1]
  return !next || (next.role === 'assistant' && !next.isForkMarker) ? index : -1
}

export function groupedTurnHasReply(messages: readonly Message[], index: number): boolean {
  return messages[index + 1]?.role === 'assistant'
}
