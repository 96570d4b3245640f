// The models that people can have pictures made with. The hosted service knows which ones other services have.

import type { PlatformType } from '../../../shared/models/call/model-dependencies'
import {
  hasActiveSignIn,
  mergeSharedOAuthProviderSettings,
  resolveEffectiveApiKey,
} from '../../../shared/models/sign-in/provider-credentials'
import {
  ModelProviderEnum,
  ModelProviderType,
  type ProviderModelInfo,
} from '../../../shared/providers/provider-records'
import type { Settings } from '../../../shared/settings/settings'
import { HISTORY_IMAGE_MODEL_DISPLAY_NAMES } from '../../core/images/image-creator'
import { rendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { getModelManifest } from './model-lists'

const log = getLogger('image-models')

export interface ImageModelOption {
  modelId: string
  displayName: string
}

export interface ImageModelEntry {
  provider: string
  modelId: string
  nickname: string
}

type Providers = Settings['providers']

/** Fails when the service doesn't answer. */
export async function loadImageModelManifest(
  provider: string,
  { language = 'en', serviceKey }: { language?: string; serviceKey?: string } = {},
): Promise<ImageModelOption[]> {
  const isHosted = provider === ModelProviderEnum.ParlaneAI
  const request = { aiProvider: provider, language, serviceKey: isHosted ? serviceKey : undefined }
  const { imageModels } = await getModelManifest(request)
  return imageModels.map(({ modelId, modelName }) => ({ modelId, displayName: modelName || modelId }))
}

/** For people without the hosted service, or without a network: their keys paint all the same. */
export function listKnownImageModels(provider: string): ImageModelOption[] {
  const beginning = { [ModelProviderEnum.Gemini]: 'gemini-', [ModelProviderEnum.OpenAI]: 'gpt-image-' }[provider]
  if (!beginning) return []
  return Object.entries(HISTORY_IMAGE_MODEL_DISPLAY_NAMES)
    .filter(([modelId]) => modelId.startsWith(beginning) && !modelId.endsWith('-preview'))
    .map(([modelId, displayName]) => ({ modelId, displayName }))
}

/** People's own names win; their own models follow. */
export function mergeImageModelOptions(
  manifest: readonly ImageModelOption[],
  own: readonly ImageModelOption[],
): ImageModelOption[] {
  return [...new Map([...manifest, ...own].map(option => [option.modelId, option])).values()]
}

export const providerModelToOption = ({ modelId, nickname }: ProviderModelInfo): ImageModelOption => ({
  modelId,
  displayName: nickname || modelId,
})

/** A sign-in to OpenAI opens no models for pictures. */
export function allowsOpenAIImageModels(providers: Providers, platformType: PlatformType = platform.type): boolean {
  const settings = mergeSharedOAuthProviderSettings(ModelProviderEnum.OpenAI, providers)
  return !(platformType === 'desktop' && hasActiveSignIn(settings))
}

/** Whoever paints, and the provider whose list names its models. In the order in which people are offered them. */
function listPainters({ providers = {}, customProviders = [], serviceKey }: ImageSettings) {
  const isUsable = (id: string) =>
    !!resolveEffectiveApiKey(mergeSharedOAuthProviderSettings(id, providers), platform.type)
  const ownGemini = customProviders.filter(
    ({ id, type }) => type === ModelProviderType.Gemini && !!providers[id]?.models?.length,
  )
  const { ParlaneAI, Gemini, OpenAI } = ModelProviderEnum
  return [
    ...(serviceKey ? [{ id: ParlaneAI, list: ParlaneAI }] : []),
    ...(isUsable(Gemini) ? [{ id: Gemini, list: Gemini }] : []),
    ...ownGemini.map(({ id }) => ({ id, list: Gemini })),
    ...(isUsable(OpenAI) && allowsOpenAIImageModels(providers) ? [{ id: OpenAI, list: OpenAI }] : []),
  ]
}

type ImageSettings = Partial<Pick<Settings, 'providers' | 'customProviders' | 'serviceKey'>>

/** The providers whose lists name the models that people could have pictures made with. */
export const listNeededManifests = (settings: ImageSettings): string[] => [
  ...new Set(listPainters(settings).map(({ list }) => list)),
]

/** `manifests` holds the models that the service knows, by provider. */
export function combineImageModels(
  settings: ImageSettings,
  manifests: Readonly<Record<string, readonly ImageModelOption[] | undefined>>,
): ImageModelEntry[] {
  return listPainters(settings).flatMap(({ id, list }) => {
    const { models = [], excludedModels = [] } = settings.providers?.[id] ?? {}
    const isHosted = id === ModelProviderEnum.ParlaneAI
    const own = isHosted ? [] : models.filter(({ type }) => type === 'image').map(providerModelToOption)
    return mergeImageModelOptions(manifests[list] ?? [], own)
      .filter(({ modelId }) => !(isHosted && excludedModels.includes(modelId)))
      .map(({ modelId, displayName }) => ({ provider: id, modelId, nickname: displayName }))
  })
}

export async function listImageModelCatalog(
  settings: Settings = rendererApplication.settings.getSettings(),
): Promise<ImageModelEntry[]> {
  const { serviceKey, language } = settings
  const load = async (provider: string) => {
    try {
      return await loadImageModelManifest(provider, { language, serviceKey })
    } catch (error) {
      log.warn(`Failed to load image model manifest for ${provider}`, error)
      return listKnownImageModels(provider)
    }
  }
  // Each may take a while to fail.
  const lists = await Promise.all(listNeededManifests(settings).map(async id => [id, await load(id)] as const))
  return combineImageModels(settings, Object.fromEntries(lists))
}
