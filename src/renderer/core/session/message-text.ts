// What a message says, and when it says nothing.
import type { Message, MessageContentPart, MessageTextPart } from '../../../shared/session/message'

/** A stored message of an old version may lack its parts. */
type WithParts = { readonly contentParts?: readonly MessageContentPart[] }

/** The text and reasoning that only the provider needs back. */
export function isProtocolOnlyPart(part: MessageContentPart): boolean {
  return (part.type === 'text' || part.type === 'reasoning') && part.protocolOnly === true
}

export function visibleContentParts(parts: MessageContentPart[]): MessageContentPart[] {
  return parts.some(isProtocolOnlyPart) ? parts.filter(part => !isProtocolOnlyPart(part)) : parts
}

export function isVisibleTextPart(part: MessageContentPart): part is MessageTextPart {
  return part.type === 'text' && !part.protocolOnly
}

export function getVisibleTextPartIndexes(parts: readonly MessageContentPart[]): number[] {
  return parts.flatMap((part, index) => (isVisibleTextPart(part) ? index : []))
}

export function getEditableTextPartIndexes(
  parts: readonly MessageContentPart[],
  options: { lastOutputTextOnly?: boolean } = {},
): number[] {
  const indexes = getVisibleTextPartIndexes(parts)
  return options.lastOutputTextOnly ? indexes.slice(-1) : indexes
}

/** One line for each part, also for those without text, so that texts around a tool call stay apart. */
export function getMessageText(
  { contentParts }: WithParts,
  includeImagePlaceholders = true,
  includeReasoning = false,
): string {
  if (!contentParts) return ''
  const lines = contentParts.map(part => {
    if (part.type === 'text') return part.text
    if (part.type === 'reasoning' && includeReasoning) return part.text
    if (part.type === 'image' && includeImagePlaceholders) return '[image]'
    return ''
  })
  return lines.join('\n')
}

export function isEmptyMessage(message: Message): boolean {
  return !message.files?.length && !message.links?.length && getMessageText(message, true, true) === ''
}

export function hasCompletedToolCalls(message: WithParts): boolean {
  return (
    message.contentParts?.some(
      part => part.type === 'tool-call' && (part.state === 'result' || part.state === 'error'),
    ) ?? false
  )
}

/** A finished tool call is worth sending even without a word. */
export function isEmptyForModelRequest(message: Message): boolean {
  return !hasCompletedToolCalls(message) && isEmptyMessage(message)
}

/** The first message with the second one's parts behind its own. */
export function mergeMessages(first: Message, second: Message): Message {
  return { ...first, contentParts: [...first.contentParts, ...second.contentParts] }
}

export function countMessageWords(message: WithParts): number {
  return countWord(getMessageText(message))
}

/** The words now. Tokens are counted in the background, wherever a count is missing. */
export function countAnew(message: Message) {
  return {
    wordCount: countMessageWords(message),
    tokenCount: undefined,
    tokenCountMap: undefined,
    tokenCountApproximate: undefined,
  } satisfies Partial<Message>
}

// Letters and digits of alphabets that put blanks between words, or the signs of those that do not.
const WORDS =
  /[a-zA-Z0-9_\u0392-\u03c9\u00c0-\u00ff\u0600-\u06ff\u0400-\u04ff]+|[\u4e00-\u9fff\u3400-\u4dbf\uf900-\ufaff\u3040-\u309f\uac00-\ud7af]+/g
const FIRST_COUNTED_BY_SIGN = '\u4e00'

/** Counts each ideograph as a word; -1 when the value has no text form. */
export function countWord(value: unknown): number {
  try {
    const text = typeof value === 'string' ? value : JSON.stringify(value)
    let count = 0
    for (const [run] of text.matchAll(WORDS)) count += run >= FIRST_COUNTED_BY_SIGN ? run.length : 1
    return count
  } catch {
    return -1
  }
}
