// The list of models that a service itself gives, in OpenAI's form with what routers add to it.
import { z } from 'zod'
import { lenient } from '../../lenient'
import type { ModelCapability, ProviderModelInfo } from '../../providers/provider-records'
import type { ModelDependencies } from '../call/model-dependencies'
import { fetchModelList, type ModelListRequest } from './model-list'

interface RemoteModelsOptions extends Pick<ModelListRequest, 'useProxy' | 'customFetch'> {
  apiHost: string
  apiKey: string
  /** May replace the authorisation. */
  extraHeaders?: Record<string, string>
}

/** Fails when the answer holds no list; what to offer then is up to the caller. */
export async function fetchRemoteModels(
  { apiHost, apiKey, extraHeaders, ...options }: RemoteModelsOptions,
  dependencies: Pick<ModelDependencies, 'request'>,
): Promise<ProviderModelInfo[]> {
  const headers = { Authorization: `Bearer ${apiKey}`, ...extraHeaders }
  const list = await fetchModelList(dependencies, 'data', { ...options, url: `${apiHost}/models`, headers })
  return list.flatMap(entry => {
    const model = ModelSchema.safeParse(entry)
    return model.success ? toModelInfo(model.data) : []
  })
}

/** Prices are texts, "0" for what costs nothing or isn't there. */
const PriceSchema = z.union([z.string(), z.number()])
const ModelSchema = z.object({
  id: z.string(),
  name: lenient(z.string()),
  context_length: lenient(z.number()),
  architecture: lenient(z.object({ input_modalities: lenient(z.array(z.string())) })),
  pricing: lenient(z.object({ web_search: lenient(PriceSchema), internal_reasoning: lenient(PriceSchema) })),
  supported_parameters: lenient(z.array(z.string())),
})
type RemoteModel = z.infer<typeof ModelSchema>

function toModelInfo(model: RemoteModel): ProviderModelInfo {
  const capabilities = model.architecture ? readCapabilities(model) : []
  return {
    modelId: model.id,
    type: readModelType(model.id),
    ...(model.name && { nickname: model.name }),
    ...(model.context_length && { contextWindow: model.context_length }),
    ...(capabilities.length && { capabilities }),
  }
}

/** Among the models for chats stand those for knowledge bases, and only their ids tell. */
export function readModelType(modelId: string) {
  if (/embed/i.test(modelId)) return 'embedding'
  return /rerank/i.test(modelId) ? 'rerank' : 'chat'
}

function readCapabilities({ architecture, pricing, supported_parameters }: RemoteModel): ModelCapability[] {
  const capabilities: ModelCapability[] = []
  if (architecture?.input_modalities?.includes('image')) capabilities.push('vision')
  if (isPriced(pricing?.web_search)) capabilities.push('web_search')
  const reasons = ['reasoning', 'include_reasoning', 'reasoning_effort']
  if (isPriced(pricing?.internal_reasoning) || supported_parameters?.some(name => reasons.includes(name))) {
    capabilities.push('reasoning')
  }
  return capabilities
}

function isPriced(price: string | number | undefined): boolean {
  return price !== undefined && String(price) !== '0'
}
