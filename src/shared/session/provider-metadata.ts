// What providers attach to streamed reasoning and tool calls, and how much of it is kept on a message.
import { z } from 'zod'

/** Values by provider name and key. */
export const MessageProviderMetadataSchema = z.record(z.string(), z.record(z.string(), z.unknown()))
export type ProviderMetadata = z.infer<typeof MessageProviderMetadataSchema>

/** Only these must go back to their provider in later requests; a signed reasoning part is replayed with its signature. */
export const PERSISTABLE_PART_METADATA_KEYS: Readonly<Record<string, readonly string[]>> = {
  anthropic: ['signature', 'redactedData'],
}

export function pickPersistableProviderMetadata(metadata: ProviderMetadata | undefined): ProviderMetadata | undefined {
  if (!metadata) return undefined
  const kept: ProviderMetadata = {}
  for (const [provider, keys] of Object.entries(PERSISTABLE_PART_METADATA_KEYS)) {
    const values = metadata[provider]
    if (typeof values !== 'object' || values === null) continue
    const picked = keys.filter(key => values[key] !== undefined).map(key => [key, values[key]])
    if (picked.length) kept[provider] = Object.fromEntries(picked)
  }
  return Object.keys(kept).length ? kept : undefined
}

/** Joins the keys of each provider; incoming values win. */
export function mergeProviderMetadata(
  current: ProviderMetadata | undefined,
  incoming: ProviderMetadata | undefined,
): ProviderMetadata | undefined {
  if (!incoming) return current
  if (!current) return incoming
  const merged = { ...current }
  for (const [provider, values] of Object.entries(incoming)) merged[provider] = { ...merged[provider], ...values }
  return merged
}
