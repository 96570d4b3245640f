import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { lenient } from '../../../shared/lenient'
import { askHostedService } from './hosted-requests'

export const SESSION_RAG_CONFIG_CACHE_TTL_MS = 10 * 60_000

/** A message waits for the answer, and can do without. */
const TIME_LIMIT_MS = 5000

const LongFileConfigSchema = z.looseObject({
  capabilities: lenient(
    z.looseObject({
      session_attachment_embedding: lenient(z.boolean()),
      session_attachment_rerank: lenient(z.boolean()),
    }),
  ),
  models: lenient(z.looseObject({ rerank: lenient(z.string()) })),
})
export type LongFileConfig = z.infer<typeof LongFileConfigSchema>

const cache = new Map<string, { expiresAt: number; request: Promise<LongFileConfig> }>()

/** What the service offers for searching long files, to the owner of this key or to everybody. Kept for ten minutes. */
export function getSessionRagConfig(serviceKey = ''): Promise<LongFileConfig> {
  const known = cache.get(serviceKey)
  if (known && known.expiresAt > Date.now()) return known.request
  const entry = { expiresAt: Date.now() + SESSION_RAG_CONFIG_CACHE_TTL_MS, request: fetchLongFileConfig(serviceKey) }
  cache.set(serviceKey, entry)
  entry.request.catch(() => {
    if (cache.get(serviceKey) === entry) cache.delete(serviceKey)
  })
  return entry.request
}

/** For a changed key: what its owner may use can be another. */
export function invalidateSessionRagConfigCache(): void {
  cache.clear()
}

async function fetchLongFileConfig(serviceKey: string): Promise<LongFileConfig> {
  const headers = serviceKey ? { Authorization: `Bearer ${serviceKey}` } : undefined
  const answer = z.object({ data: LongFileConfigSchema })
  const signal = AbortSignal.timeout(TIME_LIMIT_MS)
  const url = `${addresses.apiOrigin}/api/session_rag/config`
  return (await askHostedService(url, answer, { method: 'GET', headers, retry: 3, signal })).data
}
