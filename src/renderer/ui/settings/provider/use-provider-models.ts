import { useMemo } from 'react'
import type {
  ProviderBaseInfo,
  ProviderModelInfo,
  ProviderSettings,
} from '../../../../shared/providers/provider-records'
import { getProviderModels } from '../../../models/lists/provider-models'
import { useModelRegistryVersion } from '../../../models/registry/use-model-registry-version'
import { useProviderSettings } from '../../../platform/settings/current-settings'

/** The provider's models as they are listed, and the records behind them. */
export function useProviderModels(provider: ProviderBaseInfo) {
  const { providerSettings, setProviderSettings } = useProviderSettings(provider.id)
  const version = useModelRegistryVersion()
  const readRecords = (settings: ProviderSettings | undefined) =>
    settings?.models ?? provider.defaultSettings?.models ?? []
  const records = readRecords(providerSettings)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for the catalogue, which the list is read from
  const models = useMemo(
    () =>
      getProviderModels(provider, providerSettings).map((model, index) => {
        // A chat goes by the window that people have set, whatever the catalogue says.
        const contextWindow = records[index]?.contextWindow ?? model.contextWindow
        return { ...model, contextWindow }
      }),
    [provider, providerSettings, records, version],
  )
  /** Stores the records without what the catalogue adds to them: that may be another one tomorrow. */
  const changeModels = (change: (records: ProviderModelInfo[]) => ProviderModelInfo[]) =>
    setProviderSettings(current => ({ models: change(readRecords(current)) }))
  /** Back to the list that the provider begins with, also when a later version changes it. */
  const resetModels = () => setProviderSettings({ models: undefined })
  return { models, records, changeModels, resetModels }
}
