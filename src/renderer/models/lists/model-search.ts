// Which models a picker lists for a tab, a search text and the caller's own filter.
import type { ProviderModelInfo } from '../../../shared/providers/provider-records'
import { type FavoriteModel, groupFavoriteModels, type OfferedProvider } from './offered-providers'

export type ModelFilter = (model: ProviderModelInfo, providerId: string) => boolean

export interface ModelQuery {
  tab: 'all' | 'favorite'
  /** As typed. */
  search: string
  /** Without one, chat models are listed. */
  modelFilter?: ModelFilter
}

export interface ProviderModels {
  provider: OfferedProvider
  models: ProviderModelInfo[]
}

/** The hosted service has a section of its own. */
const HOSTED_PROVIDER_ID = 'parlane-ai'

/** Providers in their order, or in that of the favourites. One without a model to list is left out. */
export function listProviderModels(
  { providers, favoritedModels }: { providers: readonly OfferedProvider[]; favoritedModels: readonly FavoriteModel[] },
  { tab, search, modelFilter }: ModelQuery,
): ProviderModels[] {
  const candidates: ProviderModels[] =
    tab === 'all'
      ? providers.map(provider => ({ provider, models: provider.models }))
      : [...groupFavoriteModels(favoritedModels).values()].map(group => ({
          provider: group.provider,
          models: group.models.map(({ model }) => model),
        }))
  return candidates
    .filter(({ provider }) => provider.id !== HOSTED_PROVIDER_ID)
    .map(({ provider, models }) => ({
      provider,
      models: filterModelsForSelector(models, modelFilter, provider.id).filter(({ modelId, nickname }) =>
        matchesSearch(search, [provider.name, modelId, nickname, tab === 'all' ? provider.id : undefined]),
      ),
    }))
    .filter(({ models }) => models.length > 0)
}

export function countModels(lists: readonly { models: readonly unknown[] }[]): number {
  return lists.reduce((count, { models }) => count + models.length, 0)
}

export function filterModelsForSelector(
  models: readonly ProviderModelInfo[],
  filter: ModelFilter | undefined,
  providerId: string,
): ProviderModelInfo[] {
  return models.filter(model => (filter ? filter(model, providerId) : !model.type || model.type === 'chat'))
}

export function matchesSearch(search: string, texts: readonly (string | undefined)[]): boolean {
  const query = search.trim().toLowerCase()
  return !query || texts.some(text => text?.toLowerCase().includes(query))
}
