// Which assistant messages are replies, and which conversations have one.
import type { Message } from '../../../shared/session/message'
import { getMessageText, isEmptyMessage } from './message-text'

/** Both spellings occur in stored messages. */
export const UNSUCCESSFUL_FINISH_REASONS: ReadonlySet<string> = new Set([
  'agent-mode-suggested',
  'canceled',
  'cancelled',
  'content-filter',
  'error',
  'tool-call-paused',
])

export function hasMeaningfulAssistantOutput(message: Message): boolean {
  // Text of nothing but spaces does not count. An image does, and so does a finished tool call,
  // even with a result of 0 or false, but not with null.
  if (getMessageText(message, true, true).trim()) return true
  return message.contentParts.some(
    part => part.type === 'image' || (part.type === 'tool-call' && part.state === 'result' && part.result != null),
  )
}

export function isFailedOrNonReplyAssistant(message: Message): boolean {
  if (message.role !== 'assistant' || message.error || message.errorCode) return true
  // A finish reason counts only once the message is no longer being written, whereas an error
  // above or a paused tool call below rules it out at any time.
  if (!message.generating && message.finishReason && UNSUCCESSFUL_FINISH_REASONS.has(message.finishReason)) return true
  return message.contentParts.some(
    part => part.type === 'agent-mode-suggestion' || (part.type === 'tool-call' && part.state === 'paused'),
  )
}

export function isSuccessfulAssistantReply(message: Message): boolean {
  return !message.generating && !isFailedOrNonReplyAssistant(message) && hasMeaningfulAssistantOutput(message)
}

/** A user has spoken and a reply has begun, even one that is still empty. */
export function hasContentForAutoTitle(messages: readonly Message[]): boolean {
  // Unlike hasSuccessfulUserAssistantTurn, this accepts a reply that is still being written,
  // before it has any output.
  return hasAnswer(
    messages,
    message => !isFailedOrNonReplyAssistant(message) && (message.generating || hasMeaningfulAssistantOutput(message)),
  )
}

export function hasSuccessfulUserAssistantTurn(messages: readonly Message[]): boolean {
  return hasAnswer(messages, isSuccessfulAssistantReply)
}

function hasAnswer(messages: readonly Message[], isAnswer: (message: Message) => boolean | undefined): boolean {
  const question = messages.findIndex(message => message.role === 'user' && !isEmptyMessage(message))
  // Any later message may be the answer, not just the next: after a question and a failed reply, a
  // second reply still counts. A greeting before the question does not. Without a question, -1
  // would let every message pass, hence the first check.
  return question >= 0 && messages.some((message, index) => index > question && isAnswer(message))
}
