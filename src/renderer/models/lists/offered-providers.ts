// The providers whose models people can choose, and the models they marked as favourites.
import { enrichModelsFromRegistry } from '../../../shared/models/registry/model-registry'
import { ORVENNA_PROVIDER_ID } from '../../../shared/providers/orvenna'
import type { ProviderBaseInfo, ProviderModelInfo } from '../../../shared/providers/provider-records'
import type { ModelSelection, Settings } from '../../../shared/settings/settings'

/** Others may be set up and used by older chats, but are not offered. */
const OFFERED_PROVIDER_IDS = [ORVENNA_PROVIDER_ID]

/** Credentials stay in the settings: a list has no use for them. */
export interface OfferedProvider extends ProviderBaseInfo {
  models: ProviderModelInfo[]
}

export interface FavoriteModel {
  provider: OfferedProvider
  model: ProviderModelInfo
}

export function getOfferedProviders({
  customProviders = [],
  providers = {},
}: Partial<Pick<Settings, 'customProviders' | 'providers'>>): OfferedProvider[] {
  return customProviders
    .filter(({ id }) => OFFERED_PROVIDER_IDS.includes(id))
    .map(provider => {
      const models = providers[provider.id]?.models ?? provider.defaultSettings?.models ?? []
      return { ...provider, models: enrichModelsFromRegistry(models, provider.id) }
    })
    .filter(({ models }) => models.length > 0)
}

/** Favourites whose model is gone stay stored: the model may come back. */
export function resolveFavoriteModels(
  favorites: readonly ModelSelection[] | undefined,
  providers: readonly OfferedProvider[],
): FavoriteModel[] {
  return (favorites ?? []).flatMap(favorite => {
    const provider = providers.find(({ id }) => id === favorite.provider)
    const model = provider?.models.find(({ modelId }) => modelId === favorite.model)
    return provider && model ? { provider, model } : []
  })
}

interface FavoriteGroup<T extends Partial<FavoriteModel>> {
  provider: T['provider']
  models: T[]
}

/** By provider id, in the order in which the favourites first name them. */
export function groupFavoriteModels<T extends Partial<FavoriteModel>>(
  favorites: readonly T[] | undefined,
): Map<string, FavoriteGroup<T>> {
  const groups = new Map<string, FavoriteGroup<T>>()
  for (const favorite of favorites ?? []) {
    const id = favorite.provider?.id ?? 'unknown'
    const group = groups.get(id)
    if (group) group.models.push(favorite)
    else groups.set(id, { provider: favorite.provider, models: [favorite] })
  }
  return groups
}
