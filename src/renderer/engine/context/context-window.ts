import { getRegistry, type ModelRegistry } from '../../../shared/models/registry/model-registry'
import { getSystemProviders } from '../../../shared/providers/registry'
import type { Settings } from '../../../shared/settings/settings'

/** The one that the provider's list names: the user's own list, or the one that the provider begins with. */
export function getConfiguredContextWindow(
  { providers, customProviders = [] }: Pick<Settings, 'providers' | 'customProviders'>,
  providerId: string,
  modelId: string,
): number | undefined {
  const provider = [...customProviders, ...getSystemProviders()].find(({ id }) => id === providerId)
  const models = providers?.[providerId]?.models ?? provider?.defaultSettings?.models ?? []
  return models.find(model => model.modelId === modelId)?.contextWindow
}

/** The window of a model, whichever provider serves it. */
export function getModelContextWindow(modelId: string): number | undefined {
  return findContextWindow(modelId, getContextWindows(getRegistry()))
}

/**
 * The window of the model's id, or of the longest id that it extends: "gpt-4o-2024-08-06" is a "gpt-4o". The map has
 * its ids in lower case.
 */
export function findContextWindow(modelId: string, windows: ReadonlyMap<string, number>): number | undefined {
  const id = modelId.toLowerCase()
  const exact = windows.get(id)
  if (exact !== undefined) return exact
  for (let end = id.length - 1; end > 0; end--) {
    const extended = '-:/@'.includes(id.charAt(end)) ? windows.get(id.slice(0, end)) : undefined
    if (extended !== undefined) return extended
  }
  return undefined
}

/** Thousands of models, asked for at every message: the map is made once for each registry. */
const windowsOfRegistries = new WeakMap<ModelRegistry, ReadonlyMap<string, number>>()

function getContextWindows(registry: ModelRegistry): ReadonlyMap<string, number> {
  const known = windowsOfRegistries.get(registry)
  if (known) return known
  const windows = new Map<string, number>()
  for (const models of Object.values(registry)) {
    for (const [modelId, { contextWindow }] of Object.entries(models)) {
      if (contextWindow > 0) windows.set(modelId.toLowerCase(), contextWindow)
    }
  }
  windowsOfRegistries.set(registry, windows)
  return windows
}
