// Which models the hosted service offers.
import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { lenient } from '../../../shared/lenient'
import { getLogger } from '../../platform/logging/logger'
import { askHostedService } from './hosted-requests'

const logger = getLogger('remote-api')

/**
 * Fields it doesn't name are kept. An absent optional field is fine, but one with a value outside
 * its enum, such as a `type` of "video", fails the whole entry, which then drops out of its list.
 */
const RemoteModelInfoSchema = z.looseObject({
  modelId: z.string(),
  modelName: z.string(),
  labels: z.array(z.string()).optional(),
  type: z.enum(['chat', 'embedding', 'rerank', 'image']).optional(),
  apiStyle: z.enum(['google', 'openai', 'openai-responses', 'anthropic']).optional(),
  contextWindow: z.number().optional(),
  capabilities: z.array(z.enum(['vision', 'tool_use', 'reasoning'])).optional(),
})

/** One bad entry costs only itself. */
const RemoteModelListSchema = z
  .array(z.unknown())
  .transform(entries => entries.flatMap(entry => RemoteModelInfoSchema.safeParse(entry).data ?? []))

const ModelManifestSchema = z.object({
  groupName: z.string(),
  models: RemoteModelListSchema,
  imageModels: RemoteModelListSchema.default([]),
})
export type ModelManifest = z.infer<typeof ModelManifestSchema>

/**
 * Defaults fill in only what is absent: an entry with just an id and a name comes out with an
 * empty `costLevel` and `description` and with `available` true. A null still fails it.
 */
const ParlaneAIModelInfoSchema = RemoteModelInfoSchema.extend({
  costLevel: z.string().default(''),
  description: z.string().default(''),
  access: z.looseObject({ available: z.boolean().default(true) }).default({ available: true }),
})

/**
 * Groups aren't checked against `models`, so one may name an id whose entry was dropped. Whoever
 * looks up a group's ids has to expect nothing there.
 */
const ParlaneAIModelListSchema = z.looseObject({
  provider: z.looseObject({ id: z.string(), name: z.string() }),
  groups: z.array(
    z.looseObject({ id: z.string(), modelIds: z.array(z.string()), featuredModelIds: lenient(z.array(z.string())) }),
  ),
  models: z.record(z.string(), z.unknown()).transform(models =>
    Object.fromEntries(
      Object.entries(models).flatMap(([id, model]) => {
        // An entry that fails leaves `data` undefined and vanishes; the others keep the key they
        // came under, which isn't compared with their `modelId`.
        const { data } = ParlaneAIModelInfoSchema.safeParse(model)
        return data ? [[id, data]] : []
      }),
    ),
  ),
  imageModels: RemoteModelListSchema.default([]),
})
export type ParlaneAIModelList = z.infer<typeof ParlaneAIModelListSchema>

interface ModelListRequest {
  serviceKey?: string
  language: string
}

/** Somebody waits for the list, and can do without. */
const TIME_LIMIT_MS = 15_000

/** The models that the service names for a provider, itself included. */
export function getModelManifest(request: ModelListRequest & { aiProvider: string }): Promise<ModelManifest> {
  return fetchList('getModelManifest', '/api/model_manifest', ModelManifestSchema, request)
}

/** Its own models, in groups and with more about each. */
export function getParlaneAIModelList(request: ModelListRequest): Promise<ParlaneAIModelList> {
  return fetchList('getParlaneAIModelList', '/api/parlane_ai/model_list', ParlaneAIModelListSchema, request)
}

/**
 * Takes the list out of the `data` envelope and returns what the schema made of it, with defaults
 * filled in and bad entries gone.
 */
async function fetchList<List>(name: string, path: string, list: z.ZodType<List>, body: object): Promise<List> {
  try {
    return (
      await askHostedService(`${addresses.apiOrigin}${path}`, z.object({ data: list }), {
        body,
        signal: AbortSignal.timeout(TIME_LIMIT_MS),
      })
    ).data
  } catch (error) {
    // Only an answer of the wrong form is logged here, under the name of the caller. Every error
    // goes on: `hostedModelsQuery` does without the grouped list, but fails when the manifest
    // does.
    if (error instanceof z.ZodError) logger.error(`${name} error:`, error)
    throw error
  }
}
