// Facts about models by provider: names, abilities, windows. What a user's settings leave out is read here.
import type { ModelCapability, ModelType, ProviderModelInfo } from '../../providers/provider-records'
import { applyRegistryOverlays } from './registry-overlays'

export interface ModelMetadata {
  modelId: string
  name: string
  type: Exclude<ModelType, 'image'>
  capabilities: readonly ModelCapability[]
  /** Tokens, as is the next; 0 means unknown. */
  contextWindow: number
  maxOutput: number
  /** US dollars for a million tokens, as is the next. */
  costInput?: number
  costOutput?: number
  family?: string
  /** YYYY-MM-DD, or YYYY-MM */
  releaseDate?: string
  status?: string
}

/** By model id; where two ids fit equally well, the earlier one wins. */
export type ProviderModels = Readonly<Record<string, ModelMetadata>>
/** By provider id. */
export type ModelRegistry = Readonly<Record<string, ProviderModels>>

/** Empty until `loadBuiltInRegistry` has brought the catalogue that ships with the program. */
let builtInRegistry: ModelRegistry = {}
let runtimeRegistry: ModelRegistry | undefined

/** The same object until another catalogue takes its place: what is read out of it can be kept by it. */
export function getRegistry(): ModelRegistry {
  return runtimeRegistry ?? builtInRegistry
}

/** The catalogue is a file of its own, since the first screens do without it. A fetched one makes it needless. */
export async function loadBuiltInRegistry(): Promise<void> {
  if (runtimeRegistry || Object.keys(builtInRegistry).length) return
  const { MODELS_DEV_SNAPSHOT } = await import('./models-dev-snapshot')
  builtInRegistry = applyRegistryOverlays(MODELS_DEV_SNAPSHOT)
  announceChange()
}

/** Puts a fetched catalogue in place of the built-in one. */
export function setRuntimeRegistry(registry: ModelRegistry | undefined): void {
  runtimeRegistry = registry && applyRegistryOverlays(registry)
  announceChange()
}

const listeners = new Set<() => void>()
let version = 0

/** Tells when `getRegistry` gives another catalogue; the returned function ends that. */
export function subscribeRegistry(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Another number for every catalogue. */
export function getRegistryVersion(): number {
  return version
}

function announceChange(): void {
  version++
  for (const listener of listeners) listener()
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

/**
 * The registry knows abilities and sizes better than a stored record; the user's name and type for it stay. A record of
 * an older model, whose id this one extends, may be wrong about it: it names nothing and only fills gaps.
 */
export function enrichModelFromRegistry<T extends ProviderModelInfo>(model: T, providerId: string): T {
  const known = getRegistryModelMeta(providerId, model.modelId)
  if (!known) return model
  const isSameModel = known.modelId.toLowerCase() === model.modelId.toLowerCase()
  const choose = <V>(own: V | undefined, other: V | undefined) => (isSameModel ? (other ?? own) : (own ?? other))
  return {
    ...model,
    capabilities: choose(model.capabilities, known.capabilities.length ? [...known.capabilities] : undefined),
    contextWindow: choose(model.contextWindow, known.contextWindow > 0 ? known.contextWindow : undefined),
    maxOutput: choose(model.maxOutput, known.maxOutput > 0 ? known.maxOutput : undefined),
    nickname: model.nickname || (isSameModel ? known.name : undefined),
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
