/*
 * Turns the providers, the favourites and the search into the sections that the picker draws. The
 * stores and the hosted list feed one memoised step, which filters them by the same query and
 * converts each model into an option, with its reason if it can't be chosen. Hosted models take a
 * path of their own, since they come in named groups.
 */
import { useMemo, useState } from 'react'
import type { ModelSelection } from '../../../../../shared/settings/settings'
import { useTranslate } from '../../../../locales/translate'
import { type HostedModelList, listHostedModels } from '../../../../models/lists/hosted-models'
import {
  countModels,
  listProviderModels,
  type ModelFilter,
  type ProviderModels,
} from '../../../../models/lists/model-search'
import type { getUsableProviders } from '../../../../models/lists/offered-providers'
import { useProviders } from '../../../../models/lists/use-providers'
import { useSettingsStore } from '../../../../platform/settings/current-settings'
import type { ModelTab } from '../../../render/components/search-box'
import { type ModelDisabledCheck, type ModelOption, toHostedModelOption, toModelOption } from './model-options'

export interface ModelSections {
  /** First comes the hosted service, in groups of its own. */
  hosted?: {
    provider: { id: string; name: string }
    /** Whatever is searched for. */
    count: number
    /**
     * A group may be empty after a search, so its presence doesn't mean that there is something to
     * show.
     */
    groups: { id: string; options: ModelOption[] }[]
  }
  /** Of all providers; they come first while nothing is searched for. */
  favorites: ModelOption[]
  others: { provider: { id: string; name: string }; options: ModelOption[] }[]
  isEmpty: boolean
}

interface Query {
  tab: ModelTab
  search: string
  modelFilter?: ModelFilter
  modelDisabledCheck?: ModelDisabledCheck
  hostedModels?: HostedModelList
  /** Without it, those that are offered. */
  getProviders?: typeof getUsableProviders
}

/** What the picker lists, worked out once for each search. */
export function useModelSections(query: Query): ModelSections {
  const { hostedModels, tab, search, modelFilter, modelDisabledCheck, getProviders } = query
  const t = useTranslate()
  const { providers, favoritedModels } = useProviders(getProviders)
  // As they were when the list opened, or each star that people click would move the rows below it.
  const [favoritesAtOpening] = useState(favoritedModels)
  // The raw list from the settings. It may name hosted models too, which are matched separately
  // from those of the other providers.
  const storedFavorites = useSettingsStore(settings => settings.favoritedModels)
  const excludedModels = useSettingsStore(settings => settings.providers?.['parlane-ai']?.excludedModels)

  // Without the memo each render would make new option objects, and the rows, which compare them
  // by identity, would all be drawn again. For the same reason a caller's filter and check should
  // keep their identity.
  return useMemo(() => {
    const query = { tab, search, modelFilter }
    const listed = { providers, favoritedModels }
    // Only the "all" tab without a search gets the leading group. A search of blanks counts as
    // none.
    const ownGroup = tab === 'all' && !search.trim() ? favoritesAtOpening : []
    // The tab is set to "favorite" whatever people have chosen, so that only the models in
    // `ownGroup` remain. An empty `ownGroup` leaves the section empty.
    const favorites = listProviderModels({ providers, favoritedModels: ownGroup }, { ...query, tab: 'favorite' })
    const toOptions = ({ provider, models }: ProviderModels) =>
      models.map(model => toModelOption(model, provider, modelDisabledCheck))
    const others = listProviderModels(listed, query).map(group => ({
      provider: group.provider,
      options: toOptions(group),
    }))
    // The count ignores the search and the tab but keeps the filter and the exclusions, so the
    // heading's number stays put while people type.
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
    // On the favourites tab the hosted section appears only if a stored favourite belongs to that
    // service. Otherwise its heading would stand there with nothing below.
    const hasHostedFavorites = tab === 'all' || hasFavorite(storedFavorites, hostedModels?.provider.id)
    return {
      hosted: hasHostedFavorites ? hosted : undefined,
      favorites: favorites.flatMap(toOptions),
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
    favoritesAtOpening,
    storedFavorites,
    excludedModels,
    t,
  ])
}

/**
 * Settings without any favourites count as an empty list, so the answer is false.
 */
const hasFavorite = (favorites: readonly ModelSelection[] = [], providerId: string | undefined) =>
  favorites.some(({ provider }) => provider === providerId)
