// Finding and changing the tool calls of one reply.
import type { Message, MessageContentPart, MessageToolCallPart } from '../../../shared/session/message'
import { changeItems } from '../change-items'

type WithParts = Pick<Message, 'contentParts'>

export function getToolCallParts(message: WithParts): MessageToolCallPart[] {
  return message.contentParts.filter(part => part.type === 'tool-call')
}

/** Some services number their calls anew in each step: the latest call of that id is meant. */
export function findToolCallPart(message: WithParts, toolCallId: string): MessageToolCallPart | undefined {
  return getToolCallParts(message).findLast(part => part.toolCallId === toolCallId)
}

export function hasPausedToolCallPart(message: Message): boolean {
  return getToolCallParts(message).some(part => part.state === 'paused')
}

export function updateToolCallParts(
  message: Message,
  isMeant: (part: MessageToolCallPart) => boolean,
  update: (part: MessageToolCallPart) => MessageToolCallPart,
): Message {
  const contentParts = changeItems(message.contentParts, part =>
    part.type === 'tool-call' && isMeant(part) ? update(part) : part,
  )
  return contentParts === message.contentParts ? message : { ...message, contentParts }
}

export function updateToolCallPart(
  message: Message,
  toolCallId: string,
  update: (part: MessageToolCallPart) => MessageToolCallPart,
): Message {
  const named = findToolCallPart(message, toolCallId)
  return updateToolCallParts(message, part => part === named, update)
}

/** A call that waits for a decision can't be tried again. */
export function isRetryableToolCallStep(part: MessageToolCallPart): boolean {
  return part.state !== 'paused'
}

export function findLastRetryableToolCallPart(message: Message): MessageToolCallPart | undefined {
  return getToolCallParts(message).findLast(isRetryableToolCallStep)
}

/** Without what the model went on to write after that call; everything when there is no such call. */
export function keepContentPartsThroughToolCall(message: Message, toolCallId: string): MessageContentPart[] {
  const named = findToolCallPart(message, toolCallId)
  return named ? message.contentParts.slice(0, message.contentParts.indexOf(named) + 1) : message.contentParts
}
