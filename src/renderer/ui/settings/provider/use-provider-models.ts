import { useMemo } from 'react'
import type { ProviderBaseInfo, ProviderModelInfo } from '../../../../shared/providers/provider-records'
import { getProviderModels } from '../../../models/lists/provider-models'
import { useModelRegistryVersion } from '../../../models/registry/use-model-registry-version'
import { useProviderSettings } from '../../../platform/settings/current-settings'

/** The provider's models as they are listed; a change stores the whole list. */
export function useProviderModels(provider: ProviderBaseInfo) {
  const { providerSettings, setProviderSettings } = useProviderSettings(provider.id)
  const version = useModelRegistryVersion()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for the catalogue, which the list is read from
  const models = useMemo(() => getProviderModels(provider, providerSettings), [provider, providerSettings, version])
  const changeModels = (change: (models: ProviderModelInfo[]) => ProviderModelInfo[]) =>
    setProviderSettings(current => ({ models: change(getProviderModels(provider, current)) }))
  /** Back to the list that the provider begins with, also when a later version changes it. */
  const resetModels = () => setProviderSettings({ models: undefined })
  return { models, changeModels, resetModels }
}
