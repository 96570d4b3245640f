// Models that the program knows whatever a catalogue lists.
import type { ModelMetadata, ModelRegistry, ProviderModels } from './model-registry'

/**
 * Each key must equal the `modelId` of its record, because `applyRegistryOverlays` looks models up
 * and files them by `modelId`.
 */
export const LEGACY_CLAUDE_MODELS: ProviderModels = {
  'claude-3-haiku-20240307': {
    modelId: 'claude-3-haiku-20240307',
    name: 'Claude Haiku 3',
    type: 'chat',
    capabilities: ['tool_use', 'vision'],
    contextWindow: 200_000,
    maxOutput: 4096,
    costInput: 0.25,
    costOutput: 1.25,
    family: 'claude-haiku',
    releaseDate: '2024-03-13',
  },
  'claude-3-sonnet-20240229': {
    modelId: 'claude-3-sonnet-20240229',
    name: 'Claude Sonnet 3',
    type: 'chat',
    capabilities: ['tool_use', 'vision'],
    contextWindow: 200_000,
    maxOutput: 4096,
    costInput: 3,
    costOutput: 15,
    family: 'claude-sonnet',
    releaseDate: '2024-03-04',
  },
  'claude-3-opus-20240229': {
    modelId: 'claude-3-opus-20240229',
    name: 'Claude Opus 3',
    type: 'chat',
    capabilities: ['tool_use', 'vision'],
    contextWindow: 200_000,
    maxOutput: 4096,
    costInput: 15,
    costOutput: 75,
    family: 'claude-opus',
    releaseDate: '2024-02-29',
  },
}

/**
 * Used as key, as `modelId` and in `mergeCompatibilityModel`, where this id alone has vision added
 * to a known record.
 */
const SEEING_DEEPSEEK = 'deepseek-v4-flash-vision-exp'

export const DEEPSEEK_COMPATIBILITY_MODELS: ProviderModels = {
  [SEEING_DEEPSEEK]: {
    modelId: SEEING_DEEPSEEK,
    name: 'DeepSeek V4 Flash Vision Exp',
    type: 'chat',
    capabilities: ['tool_use', 'reasoning', 'vision'],
    contextWindow: 1_000_000,
    maxOutput: 384_000,
    costInput: 0.14,
    costOutput: 0.28,
    family: 'deepseek-flash',
    releaseDate: '2026-08-21',
    status: 'beta',
  },
}

/**
 * The keys are the program's provider ids, as in the registry, and not the keys of the public
 * catalogue.
 */
export const REGISTRY_OVERLAYS: ModelRegistry = {
  claude: LEGACY_CLAUDE_MODELS,
  deepseek: DEEPSEEK_COMPATIBILITY_MODELS,
}

/** The catalogue with these models in it; the very same one when it lacks nothing. */
export function applyRegistryOverlays(registry: ModelRegistry): ModelRegistry {
  // Holds only the providers that gain something; if it stays empty, the caller gets its own
  // object back.
  const changed: Record<string, ProviderModels> = {}
  for (const [providerId, overlay] of Object.entries(REGISTRY_OVERLAYS)) {
    const known = registry[providerId] ?? {}
    const merged = Object.values(overlay).map(model => mergeCompatibilityModel(known[model.modelId], model))
    // Compares by identity: `mergeCompatibilityModel` returns the known record itself when there
    // is nothing to do, so a different object means a new or amended model.
    const added = merged.filter(model => model !== known[model.modelId]).map(model => [model.modelId, model])
    // New models follow the catalogue's own. An amended one keeps its place, because spreading
    // over an existing key replaces only the value.
    if (added.length) changed[providerId] = { ...known, ...Object.fromEntries(added) }
  }
  // Copies are made only along the changed path. Untouched providers and records are shared with
  // the input, and added records with the constants above, so changing the result in place would
  // change those too.
  return Object.keys(changed).length ? { ...registry, ...changed } : registry
}

/** What the catalogue says wins, but for a model that sees although catalogues don't know it yet. */
export function mergeCompatibilityModel(known: ModelMetadata | undefined, overlay: ModelMetadata): ModelMetadata {
  if (!known) return overlay
  // A record with ['tool_use', 'reasoning'] under this id goes on and gains 'vision'; one that has
  // it already is returned as it is, which makes a second pass change nothing.
  if (overlay.modelId !== SEEING_DEEPSEEK || known.capabilities.includes('vision')) return known
  return { ...known, capabilities: [...known.capabilities, 'vision'] }
}
