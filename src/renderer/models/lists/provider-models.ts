import { enrichModelsFromRegistry } from '../../../shared/models/registry/model-registry'
import type { ProviderBaseInfo, ProviderModelInfo, ProviderSettings } from '../../../shared/providers/provider-records'

/** The user's own list, else the one that the provider begins with, completed from the catalogue. */
export function getProviderModels(
  { id, defaultSettings }: Pick<ProviderBaseInfo, 'id' | 'defaultSettings'>,
  settings: ProviderSettings | undefined,
): ProviderModelInfo[] {
  return enrichModelsFromRegistry(settings?.models ?? defaultSettings?.models ?? [], id)
}
