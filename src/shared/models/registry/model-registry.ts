// Facts about models by provider: names, abilities, windows. What a user's settings leave out is read here.
import type { ModelCapability, ModelType, ProviderModelInfo } from '../../providers/provider-records'

export interface ModelMetadata {
  modelId: string
  name: string
  type: Exclude<ModelType, 'image'>
  capabilities: readonly ModelCapability[]
  /** Tokens, as is the next; 0 means unknown. */
  contextWindow: number
  maxOutput: number
  costInput?: number
  costOutput?: number
  family?: string
  /** YYYY-MM-DD */
  releaseDate?: string
  status?: string
}

/** By model id; where two ids fit equally well, the earlier one wins. */
export type ProviderModels = Readonly<Record<string, ModelMetadata>>
/** By provider id. */
export type ModelRegistry = Readonly<Record<string, ProviderModels>>

/** Stands in for the built-in catalogue, whose data the program doesn't ship yet. */
const builtInRegistry: ModelRegistry = {}
let runtimeRegistry: ModelRegistry | undefined

export function getRegistry(): ModelRegistry {
  return runtimeRegistry ?? builtInRegistry
}

/** Puts a fetched catalogue in place of the built-in one; nothing brings that back. */
export function setRuntimeRegistry(registry: ModelRegistry | undefined): void {
  runtimeRegistry = registry
}

/** The record of the model's id, or of the longest id that it extends: "gpt-4o-2024-08-06" is a "gpt-4o". */
export function findModelInRegistry(modelId: string, models: ProviderModels): ModelMetadata | undefined {
  const index = getIndex(models)
  const id = modelId.toLowerCase()
  const exact = index.get(id)
  if (exact) return exact
  for (let end = id.length - 1; end > 0; end--) {
    const extended = '-:.'.includes(id.charAt(end)) && index.get(id.slice(0, end))
    if (extended) return extended
  }
  return undefined
}

export function getRegistryModelMeta(providerId: string, modelId: string): ModelMetadata | undefined {
  const models = getRegistry()[providerId]
  return models && findModelInRegistry(modelId, models)
}

/** The registry knows abilities and sizes better than a stored record; the user's name and type for it stay. */
export function enrichModelFromRegistry<T extends ProviderModelInfo>(model: T, providerId: string): T {
  const known = getRegistryModelMeta(providerId, model.modelId)
  if (!known) return model
  return {
    ...model,
    capabilities: known.capabilities.length ? [...known.capabilities] : model.capabilities,
    contextWindow: known.contextWindow > 0 ? known.contextWindow : model.contextWindow,
    maxOutput: known.maxOutput > 0 ? known.maxOutput : model.maxOutput,
    nickname: model.nickname || known.name,
    type: model.type ?? known.type,
  }
}

/** The same list for a provider that the registry doesn't know. */
export function enrichModelsFromRegistry<T extends ProviderModelInfo>(models: T[], providerId: string): T[] {
  return getRegistry()[providerId] ? models.map(model => enrichModelFromRegistry(model, providerId)) : models
}

/** Lists ask for every model at every key of a search, so ids are lower-cased once for each list of models. */
const indexes = new WeakMap<ProviderModels, Map<string, ModelMetadata>>()

function getIndex(models: ProviderModels): Map<string, ModelMetadata> {
  let index = indexes.get(models)
  if (!index) {
    index = new Map()
    for (const [modelId, metadata] of Object.entries(models)) {
      const id = modelId.toLowerCase()
      if (!index.has(id)) index.set(id, metadata)
    }
    indexes.set(models, index)
  }
  return index
}
