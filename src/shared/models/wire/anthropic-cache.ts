import type { ModelMessage } from 'ai'

/** How long the provider keeps what it cached. */
type CacheLifetime = '5m' | '1h'

/**
 * Marks where the provider shall cache the conversation: after the system text, and after the last two turns of the
 * user, so that the next request finds the beginning that this one stored.
 */
export function addAnthropicCacheControl(messages: readonly ModelMessage[], ttl?: CacheLifetime): ModelMessage[] {
  const userTurns = messages.flatMap((message, index) => (message.role === 'user' ? index : []))
  const marked = new Set([messages[0]?.role === 'system' ? 0 : undefined, userTurns.at(-2), messages.length - 1])
  return messages.map((message, index) => (marked.has(index) ? withCacheControl(message, ttl) : message))
}

function withCacheControl(message: ModelMessage, ttl: CacheLifetime | undefined): ModelMessage {
  const cacheControl = ttl ? { type: 'ephemeral', ttl } : { type: 'ephemeral' }
  const anthropic = { ...message.providerOptions?.anthropic, cacheControl }
  return { ...message, providerOptions: { ...message.providerOptions, anthropic } }
}
