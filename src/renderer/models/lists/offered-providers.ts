// The providers whose models people can choose, and the models they marked as favourites.
import { mapValues } from 'es-toolkit'
import { hasActiveSignIn } from '../../../shared/models/sign-in/provider-credentials'
import { ORVENNA_PROVIDER_ID } from '../../../shared/providers/orvenna'
import type { ProviderBaseInfo, ProviderModelInfo, ProviderSettings } from '../../../shared/providers/provider-records'
import { getSystemProviders } from '../../../shared/providers/registry'
import type { ModelSelection, Settings } from '../../../shared/settings/settings'
import { getProviderModels } from './provider-models'

/** Others may be set up and used by older chats, but are not offered. "custom" stands for all that the user defined. */
const OFFERED_PROVIDER_IDS: readonly string[] = [ORVENNA_PROVIDER_ID]

/** Credentials stay in the settings: a list has no use for them. */
export interface OfferedProvider extends ProviderBaseInfo {
  models: ProviderModelInfo[]
}

export interface FavoriteModel {
  provider: OfferedProvider
  model: ProviderModelInfo
}

type ProvidersOfSettings = Partial<Pick<Settings, 'customProviders' | 'providers'>>

/** Whose chat models people choose from. */
export function getOfferedProviders(settings: ProvidersOfSettings, offered = OFFERED_PROVIDER_IDS): OfferedProvider[] {
  return getUsableProviders(settings).filter(provider => isOffered(provider, offered))
}

/** All that would answer: the user's own first, and of the built-in ones those that people have set up. */
export function getUsableProviders({ customProviders = [], providers = {} }: ProvidersOfSettings): OfferedProvider[] {
  const ready = getSystemProviders().filter(({ id }) => isSetUp(id, providers[id]))
  return [...customProviders, ...ready]
    .map(provider => ({ ...provider, models: getProviderModels(provider, providers[provider.id]) }))
    .filter(({ models }) => models.length > 0)
}

/** Whom knowledge bases and long files can ask: their models live in the main process, and sign-ins in the page. */
export function getProvidersWithKey({ customProviders, providers }: ProvidersOfSettings): OfferedProvider[] {
  const keysAlone = mapValues(providers ?? {}, settings => ({ ...settings, activeAuthMode: undefined }))
  return getUsableProviders({ customProviders, providers: keysAlone })
}

/** Those whose pages the settings name beside Orvenna's own: a key that people have stored stays within their reach. */
export function listOtherProviders(
  { customProviders = [], providers = {} }: ProvidersOfSettings,
  offered = OFFERED_PROVIDER_IDS,
) {
  return [...getSystemProviders(), ...customProviders].filter(
    provider =>
      provider.id !== ORVENNA_PROVIDER_ID && (isOffered(provider, offered) || holdsSomething(providers[provider.id])),
  )
}

/** Whoever has emptied a field leaves an empty text. */
const holdsSomething = (settings: ProviderSettings = {}) =>
  Object.values(settings).some(value => value !== undefined && value !== '')

function isOffered({ id, isCustom }: ProviderBaseInfo, offered: readonly string[]): boolean {
  return offered.includes(id) || (isCustom === true && id !== ORVENNA_PROVIDER_ID && offered.includes('custom'))
}

function isSetUp(id: string, settings: ProviderSettings | undefined): boolean {
  if (!settings) return false
  if (id === 'ollama' || id === 'lm-studio') return settings.models !== undefined
  if (id === 'bedrock') return !!settings.accessKey && !!settings.secretKey
  return !!settings.apiKey || hasActiveSignIn(settings)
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
