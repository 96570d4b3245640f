/*
 * Builds the lists of the model picker from the providers, the favourites, the hosted catalogue
 * and the current tab and search. Models are first filtered by the list functions and then turned
 * into options, which also carry the caller's check for disabled models. The hosted service is
 * kept apart from the other providers because it has groups and a total of its own.
 */
import { useMemo } from 'react'
import type { ModelSelection } from '../../../../shared/settings/settings'
import { useTranslate } from '../../../locales/translate'
import { type HostedModelList, listHostedModels } from '../../../models/lists/hosted-models'
import { countModels, listProviderModels, type ModelFilter } from '../../../models/lists/model-search'
import { useProviders } from '../../../models/lists/use-providers'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import type { ModelTab } from '../../render/components/search-box'
import { type ModelDisabledCheck, type ModelOption, toHostedModelOption, toModelOption } from './model-options'

export interface ModelSections {
  /** First comes the hosted service, in groups of its own. */
  hosted?: {
    provider: { id: string; name: string }
    /** Whatever is searched for. */
    count: number
    /**
     * May be empty, or hold no options, while `hosted` itself is present.
     */
    groups: { id: string; options: ModelOption[] }[]
  }
  others: { provider: { id: string; name: string }; options: ModelOption[] }[]
  isEmpty: boolean
}

interface Query {
  tab: ModelTab
  search: string
  modelFilter?: ModelFilter
  modelDisabledCheck?: ModelDisabledCheck
  /**
   * Until this is given there is no hosted section.
   */
  hostedModels?: HostedModelList
}

/** What the picker lists, worked out once for each search. */
export function useModelSections({ hostedModels, tab, search, modelFilter, modelDisabledCheck }: Query): ModelSections {
  const t = useTranslate()
  const { providers, favoritedModels } = useProviders()
  // The favourites as the settings hold them, pairs with a provider id. The hosted list is matched
  // against these, the other providers against the list from `useProviders`.
  const storedFavorites = useSettingsStore(settings => settings.favoritedModels)
  const excludedModels = useSettingsStore(settings => settings.providers?.['parlane-ai']?.excludedModels)

  // `modelFilter` and `modelDisabledCheck` are compared by identity, so a caller that passes a new
  // function on each render has everything worked out again each time.
  return useMemo(() => {
    const query = { tab, search, modelFilter }
    const others = listProviderModels({ providers, favoritedModels }, query).map(({ provider, models }) => ({
      provider,
      options: models.map(model => toModelOption(model, provider, modelDisabledCheck)),
    }))
    // `count` ignores the tab and the search but respects the filter and the excluded models. With
    // 12 usable models and a search that matches 2, `count` stays 12 while the groups hold 2.
    const hosted = hostedModels && {
      provider: hostedModels.provider,
      count: countModels(listHostedModels(hostedModels, { tab: 'all', search: '', modelFilter, excludedModels })),
      groups: listHostedModels(hostedModels, {
        ...query,
        excludedModels,
        favoritedModels: storedFavorites,
      }).map(({ id, models }) => ({
        id,
        options: models.map(model =>
          toHostedModelOption(model, hostedModels.provider, t('Unavailable'), modelDisabledCheck),
        ),
      })),
    }
    // On any tab but `all`, the hosted section appears only if at least one stored favourite
    // belongs to it.
    const hasHostedFavorites = tab === 'all' || hasFavorite(storedFavorites, hostedModels?.provider.id)
    // `isEmpty` looks at options, not sections: on the `all` tab a search without matches keeps
    // the hosted section with its count, yet the picker is empty.
    return {
      hosted: hasHostedFavorites ? hosted : undefined,
      others,
      isEmpty: others.length === 0 && !hosted?.groups.some(({ options }) => options.length > 0),
    }
  }, [
    tab,
    search,
    modelFilter,
    modelDisabledCheck,
    hostedModels,
    providers,
    favoritedModels,
    storedFavorites,
    excludedModels,
    t,
  ])
}

const hasFavorite = (favorites: readonly ModelSelection[] = [], providerId: string | undefined) =>
  favorites.some(({ provider }) => provider === providerId)
