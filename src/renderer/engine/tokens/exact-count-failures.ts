import type { Message } from '../../../shared/session/message'

/** A text that the tokenizer can't cope with would be tried for ever. */
const MAX_EXACT_TOKENIZATION_FALLBACKS = 2

/** How often a text has been estimated since it could not be counted. */
const fallbacks = new WeakMap<Message['contentParts'], number>()

export function recordExactTokenizationFallback(contentParts: Message['contentParts']): void {
  fallbacks.set(contentParts, (fallbacks.get(contentParts) ?? 0) + 1)
}

export function canRetryExactTokenization(contentParts: Message['contentParts']): boolean {
  return (fallbacks.get(contentParts) ?? 0) < MAX_EXACT_TOKENIZATION_FALLBACKS
}
