// Reads the public catalogue of models: one JSON document for the models of all providers there are.
import { z } from 'zod'
import { lenient } from '../../lenient'
import type { ModelCapability } from '../../providers/provider-records'
import { getAllProviders } from '../../providers/registry'
import { GPT_NON_REASONING_CHAT_MODELS, matchesAny } from '../reasoning/model-families'
import { readModelType } from '../wire/remote-models'
import type { ModelMetadata, ModelRegistry, ProviderModels } from './model-registry'

/** The models of the providers that the program knows. One bad entry costs only itself. */
export function transformFullResponse(document: unknown): ModelRegistry {
  // Only the outermost shape is checked here. The values stay unknown, so that one provider of an
  // odd shape can't fail the others.
  const catalogue = z.record(z.string(), z.unknown()).parse(document)
  const registry: Record<string, ProviderModels> = {}
  const read = new Map<string, ProviderModels>() // two of our providers may have the same models
  for (const { id, modelsDevProviderId: key } of getAllProviders()) {
    if (!key) continue
    // An empty result is remembered too, since `{}` is not nullish, so a shared key is read once
    // even when it yields nothing.
    const models = read.get(key) ?? readProviderModels(catalogue[key])
    read.set(key, models)
    // A provider without usable models gets no key at all, rather than an empty list.
    if (Object.keys(models).length) registry[id] = models
  }
  // An answer like `{ error: 'Too many requests' }` is a valid record and gets past the first
  // check. Throwing here keeps it from being taken for an empty catalogue.
  if (!Object.keys(registry).length) throw new Error('The catalogue names no model of a known provider')
  return registry
}

function readProviderModels(provider: unknown): ProviderModels {
  // A provider that is absent or malformed counts as one without models.
  const { models } = ProviderSchema.catch({ models: {} }).parse(provider)
  return Object.fromEntries(
    Object.entries(models).flatMap(([modelId, value]) => {
      const entry = EntrySchema.safeParse(value)
      // An entry is filed under its key in the document, while its `modelId` comes from its own
      // `id`. An empty key is dropped.
      return modelId && entry.success && !isNonChatMediaModel(entry.data)
        ? [[modelId, transformModelEntry(entry.data)]]
        : []
    }),
  )
}

const ProviderSchema = z.object({ models: z.record(z.string(), z.unknown()) })

/**
 * Only `id` is required. A `limit` of 'much' costs an entry its limit and nothing else.
 */
const EntrySchema = z.object({
  id: z.string(),
  name: lenient(z.string()),
  family: lenient(z.string()),
  tool_call: lenient(z.boolean()),
  reasoning: lenient(z.boolean()),
  modalities: lenient(z.object({ input: lenient(z.array(z.string())), output: lenient(z.array(z.string())) })),
  limit: lenient(z.object({ context: lenient(z.number()), output: lenient(z.number()) })),
  cost: lenient(z.object({ input: lenient(z.number()), output: lenient(z.number()) })),
  release_date: lenient(z.string()),
  status: lenient(z.string()),
})
type CatalogueEntry = z.infer<typeof EntrySchema>

function transformModelEntry(entry: CatalogueEntry): ModelMetadata {
  const { id, name, family, tool_call, reasoning, modalities, limit, cost, release_date, status } = entry
  const capabilities: ModelCapability[] = []
  if (tool_call) capabilities.push('tool_use')
  // The id outweighs the catalogue's flag: `gpt-5.3-chat-latest` with `reasoning: true` still gets
  // no 'reasoning'.
  if (reasoning && !matchesAny(id, GPT_NON_REASONING_CHAT_MODELS)) capabilities.push('reasoning')
  if (modalities?.input?.some(kind => kind === 'image' || kind === 'video')) capabilities.push('vision')
  // A size of 0 means that it is unknown. An unknown price stays undefined, which keeps it apart
  // from a price of 0.
  return {
    modelId: id,
    name: name || id,
    type: readModelType(id),
    capabilities,
    contextWindow: limit?.context ?? 0,
    maxOutput: limit?.output ?? 0,
    costInput: cost?.input,
    costOutput: cost?.output,
    family,
    releaseDate: release_date,
    status,
  }
}

/** Makes pictures, films or music, and no text. */
function isNonChatMediaModel({ family, modalities }: CatalogueEntry): boolean {
  const output = modalities?.output ?? []
  // The family decides even if the entry claims to write text. An entry that lists no outputs is
  // kept, and so is one that gives pictures as well as text.
  return family === 'veo' || family === 'lyria' || (output.length > 0 && !output.includes('text'))
}
