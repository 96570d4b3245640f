// Repairs what a program that stopped in the middle of a reply left behind.
import type { Message, MessageToolCallPart } from '../../../shared/session/message'

/** When this page's code was loaded: a reply from before can't be running any more. */
export const MODULE_BOOT_TIME = Date.now()

export function isStaleGeneratingMessage(message: Message, cutoff = MODULE_BOOT_TIME): boolean {
  return message.generating === true && (message.timestamp === undefined || message.timestamp < cutoff)
}

/** A reply that never got a word, a file or an error. */
export function isBlankGenerationPlaceholder(message: Message): boolean {
  if (message.role !== 'assistant' || message.files?.length || message.links?.length) return false
  if (message.error || message.errorCode || message.backgroundTask) return false
  return message.contentParts.every(part => (part.type === 'text' || part.type === 'reasoning') && part.text === '')
}

/** Closes a stale reply and the tool calls that were running; paused ones still await their decision. */
export function finalizeStaleGeneratingMessage(message: Message, cutoff = MODULE_BOOT_TIME): Message {
  if (!isStaleGeneratingMessage(message, cutoff)) return message
  const contentParts = message.contentParts.map(part =>
    part.type === 'tool-call' && part.state === 'call' ? interruptToolCall(part) : part,
  )
  return { ...message, generating: false, contentParts }
}

function interruptToolCall(part: MessageToolCallPart): MessageToolCallPart {
  const { pauseReason, resultStorageKey, resultImageStorageKey, resultImageMediaType, ...call } = part
  return {
    ...call,
    state: 'error',
    result: { error: 'Tool execution was interrupted before its result was persisted.' },
    duration: call.startTime === undefined ? undefined : Date.now() - call.startTime,
  }
}

/** Drops (null) or closes a stale reply. */
export function loadMessage(message: Message, cutoff = MODULE_BOOT_TIME) {
  if (!isStaleGeneratingMessage(message, cutoff)) return { message, recoveredStaleGeneration: false }
  const kept = isBlankGenerationPlaceholder(message) ? null : finalizeStaleGeneratingMessage(message, cutoff)
  return { message: kept, recoveredStaleGeneration: true }
}

/** The list itself when nothing in it was stale. */
export function loadMessages(messages: Message[] = [], cutoff = MODULE_BOOT_TIME) {
  if (!messages.some(message => isStaleGeneratingMessage(message, cutoff))) {
    return { messages, recoveredStaleGeneration: false }
  }
  const loaded = messages.flatMap(message => loadMessage(message, cutoff).message ?? [])
  return { messages: loaded, recoveredStaleGeneration: true }
}
