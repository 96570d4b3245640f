import { useQuery } from '@tanstack/react-query'
import { useCallback, useMemo } from 'react'
import { rendererApplication } from '../../platform/application'
import { useSettingsStore } from '../../platform/settings/current-settings'
import { useModelRegistryVersion } from '../registry/use-model-registry-version'
import { getOfferedProviders, type getUsableProviders, resolveFavoriteModels } from './offered-providers'
import { orvennaCatalogQuery } from './use-orvenna-catalog'

/** The providers and favourites that a picker offers, as the settings have them now. */
export function useProviders(getProviders: typeof getUsableProviders = getOfferedProviders) {
  // Fresh models come by way of the settings, so the state of the request itself draws nothing again.
  useQuery({ ...orvennaCatalogQuery, notifyOnChangeProps: [] })
  const customProviders = useSettingsStore(settings => settings.customProviders)
  const settingsOfProviders = useSettingsStore(settings => settings.providers)
  const favorites = useSettingsStore(settings => settings.favoritedModels)

  const version = useModelRegistryVersion()

  // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for the catalogue, which lists are read from
  const providers = useMemo(
    () => getProviders({ customProviders, providers: settingsOfProviders }),
    [getProviders, customProviders, settingsOfProviders, version],
  )
  const favoritedModels = useMemo(() => resolveFavoriteModels(favorites, providers), [favorites, providers])
  const isFavoritedModel = useCallback(
    (providerId: string, modelId: string) =>
      favoritedModels.some(({ provider, model }) => provider.id === providerId && model.modelId === modelId),
    [favoritedModels],
  )
  return { providers, favoritedModels, favoriteModel, unfavoriteModel, isFavoritedModel }
}

function favoriteModel(provider: string, model: string) {
  rendererApplication.settings.updateSettings(({ favoritedModels = [] }) => ({
    favoritedModels: [...favoritedModels, { provider, model }],
  }))
}

function unfavoriteModel(provider: string, model: string) {
  rendererApplication.settings.updateSettings(({ favoritedModels = [] }) => ({
    favoritedModels: favoritedModels.filter(favorite => favorite.provider !== provider || favorite.model !== model),
  }))
}
