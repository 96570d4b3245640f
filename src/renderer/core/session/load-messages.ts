// Repairs what a page that stopped in the middle of a reply left behind.
import type { Message } from '../../../shared/session/message'
import { closeLeftReply, isBlankGenerationPlaceholder } from './ended-replies'

/** Whether this page has a run that writes the reply. */
export type IsReplyRunning = (messageId: string) => boolean

/** Clocks jump, so no time says whether somebody still writes a reply. */
export function isStaleGeneratingMessage(message: Message, isRunning: IsReplyRunning): boolean {
  return message.generating === true && !isRunning(message.id)
}

/** Closes a stale reply and the tool calls that were running; paused ones still await their decision. */
export function finalizeStaleGeneratingMessage(message: Message, isRunning: IsReplyRunning): Message {
  return isStaleGeneratingMessage(message, isRunning) ? closeLeftReply(message) : message
}

/** Drops (null) or closes a stale reply. */
export function loadMessage(message: Message, isRunning: IsReplyRunning) {
  if (!isStaleGeneratingMessage(message, isRunning)) return { message, recoveredStaleGeneration: false }
  const kept = isBlankGenerationPlaceholder(message) ? null : finalizeStaleGeneratingMessage(message, isRunning)
  return { message: kept, recoveredStaleGeneration: true }
}

/** The list itself when nothing in it was stale. */
export function loadMessages(messages: Message[] = [], isRunning: IsReplyRunning) {
  if (!messages.some(message => isStaleGeneratingMessage(message, isRunning))) {
    return { messages, recoveredStaleGeneration: false }
  }
  const loaded = messages.flatMap(message => loadMessage(message, isRunning).message ?? [])
  return { messages: loaded, recoveredStaleGeneration: true }
}
