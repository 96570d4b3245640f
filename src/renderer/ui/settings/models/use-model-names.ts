/*
 * Turns the ids of a chosen model into names that can be shown, looking the provider up first and
 * then the model in that provider's list.
 */
import { findProvider } from '../../../../shared/models/registry/model-settings'
import type { ModelSelection } from '../../../../shared/settings/settings'
import { getProviderModels } from '../../../models/lists/provider-models'
import { useModelRegistryVersion } from '../../../models/registry/use-model-registry-version'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { nameOf } from './model-list'

/** What people call a chosen model and its provider; ids stand for what is gone. */
export function useModelNames(choice: ModelSelection | undefined): { provider: string; model: string } | undefined {
  useModelRegistryVersion()
  const customProviders = useSettingsStore(settings => settings.customProviders)
  const settings = useSettingsStore(({ providers }) => providers?.[choice?.provider ?? ''])
  // Stands below the hooks because React needs them to run in the same order on each render, even
  // while nothing is chosen.
  if (!choice?.provider || !choice.model) return undefined
  const provider = findProvider(choice.provider, { customProviders })
  // Without a provider there is no model either, so both ids are returned; if only the model is
  // gone, its id stands beside the provider's name.
  const model = provider && getProviderModels(provider, settings).find(({ modelId }) => modelId === choice.model)
  return { provider: provider?.name ?? choice.provider, model: model ? nameOf(model) : choice.model }
}
