// The record that a model object is built from, out of what the user stored and what the program knows.
import { ORVENNA_PROVIDER, ORVENNA_PROVIDER_ID } from '../../providers/orvenna'
import type { ModelProviderType, ProviderBaseInfo, ProviderModelInfo } from '../../providers/provider-records'
import { getSystemProviders } from '../../providers/registry'
import type { SessionSettings } from '../../settings/session-settings'
import type { Settings } from '../../settings/settings'
import { type ReasoningModel, withResolvedModelApiStyle } from '../reasoning/api-style'
import { enrichModelFromRegistry } from './model-registry'

/** The user's record wins, but one that never said what the model can do takes that from the default record. */
export function mergeProviderModelCapabilities(
  stored: ProviderModelInfo | undefined,
  defaults: ProviderModelInfo | undefined,
): ProviderModelInfo | undefined {
  if (!stored || stored.capabilities || !defaults?.capabilities) return stored ?? defaults
  return { ...stored, capabilities: defaults.capabilities }
}

export function withReasoningApiStyle<T extends ReasoningModel>(
  model: T,
  providerType: ModelProviderType | undefined,
  providerId: string | undefined,
): T {
  return withResolvedModelApiStyle(model, { providerId, providerType })
}

/** What is known of the model: by the user, by the provider's default list and by the catalogue. */
export function getModelConfig(
  { modelId = '' }: Partial<SessionSettings>,
  globalSettings: Partial<Settings>,
  providerId: string,
): ProviderModelInfo {
  const find = (models: ProviderModelInfo[] | undefined) => models?.find(model => model.modelId === modelId)
  const stored = find(globalSettings.providers?.[providerId]?.models)
  const standard = find(findProvider(providerId, globalSettings)?.defaultSettings?.models)
  const model = mergeProviderModelCapabilities(stored, standard) ?? { modelId }
  return { ...enrichModelFromRegistry(model, providerId), providerId }
}

/** Built-in providers come first, so that none of the user's takes the place of one. */
export function findProvider(id: string, { customProviders = [] }: Partial<Settings>): ProviderBaseInfo | undefined {
  if (id === ORVENNA_PROVIDER_ID) return ORVENNA_PROVIDER
  return [...getSystemProviders(), ...customProviders].find(provider => provider.id === id)
}
