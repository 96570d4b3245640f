import type { Message } from '../../../../../shared/session/message'
import { findGroupedLastTurnStart, groupedTurnHasReply } from '../../../../core/session/last-turn'

/** A row of the message list. */
export interface MessageRenderItem {
  type: 'message' | 'group'
  key: string
  messages: Message[]
}

/** The same message gives the same row, so that only what changed is drawn again. */
const singleItems = new WeakMap<Message, MessageRenderItem>()

/** One row for each message, but the last message of the user shares one with its reply. */
export function buildMessageRenderItems(messages: readonly Message[]): MessageRenderItem[] {
  const start = findGroupedLastTurnStart(messages)
  if (start < 0) return messages.map(createSingleItem)
  const end = start + (groupedTurnHasReply(messages, start) ? 2 : 1)
  const turn = messages.slice(start, end)
  return [
    ...messages.slice(0, start).map(createSingleItem),
    { type: 'group', key: `group-${turn[0]?.id}`, messages: turn },
    ...messages.slice(end).map(createSingleItem),
  ]
}

function createSingleItem(message: Message): MessageRenderItem {
  const known = singleItems.get(message)
  if (known) return known
  const item: MessageRenderItem = { type: 'message', key: message.id, messages: [message] }
  singleItems.set(message, item)
  return item
}
