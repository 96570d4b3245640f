// The models that Orvenna recommends, as its model service publishes them.
import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import type { ProviderModelInfo } from '../../../shared/providers/provider-records'
import { boundedAnswer } from '../../../shared/requests/bounded-answer'

const TIME_LIMIT_MS = 5000
const SIZE_LIMIT = 100_000

export async function fetchOrvennaCatalog(signal: AbortSignal): Promise<ProviderModelInfo[]> {
  // Whichever signal fires first ends the request, and it covers the reading of the body too. A
  // redirect fails instead of being followed.
  const response = await fetch(`${addresses.orvennaOrigin}/gate-static/recommended-models.json`, {
    signal: AbortSignal.any([signal, AbortSignal.timeout(TIME_LIMIT_MS)]),
    credentials: 'omit',
    redirect: 'error',
  })
  // `fetch` also resolves for a status such as 503.
  if (!response.ok) throw new Error('Model list unavailable')
  return parseOrvennaCatalog(await boundedAnswer(response, SIZE_LIMIT, 'Model list too large').json())
}

/** One fault refuses the whole document: what is stored stays. */
export function parseOrvennaCatalog(value: unknown): ProviderModelInfo[] {
  const catalog = CatalogSchema.safeParse(value)
  if (!catalog.success) throw new Error('Invalid catalog')
  // Entries are checked apart from the frame, so a bad entry and a bad frame give different
  // messages.
  const entries = z.array(EntrySchema).safeParse(catalog.data.models)
  if (!entries.success) throw new Error('Invalid model')
  const ids = new Set(entries.data.map(({ id }) => id))
  const { defaultModel } = catalog.data
  // A set drops repeats: two entries with the id `a` leave a size of 1 against a length of 2.
  if (ids.size < entries.data.length || typeof defaultModel !== 'string' || !ids.has(defaultModel)) {
    throw new Error('Invalid default')
  }
  return entries.data.map(({ id, name, input }) => ({
    modelId: id,
    nickname: name,
    type: 'chat',
    capabilities: input.includes('image') ? ['tool_use', 'vision'] : ['tool_use'],
  }))
}

const CatalogSchema = z.object({
  schemaVersion: z.literal(1),
  models: z.array(z.unknown()).min(1).max(100),
  defaultModel: z.unknown(),
})

/**
 * Zod drops keys that are not named here, so further fields in an entry are no fault.
 */
const EntrySchema = z.object({
  id: z.string().regex(/^[A-Za-z0-9._-]{1,100}$/),
  name: z.string().min(1).max(120),
  input: z.array(z.enum(['text', 'image'])).refine(input => input.includes('text')),
})
