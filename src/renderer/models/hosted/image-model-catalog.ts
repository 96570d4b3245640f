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
  type ProviderSettings,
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

/** In the order in which people are offered them. */
export async function listImageModelCatalog(
  settings: Settings = rendererApplication.settings.getSettings(),
): Promise<ImageModelEntry[]> {
  const { providers = {}, customProviders = [], serviceKey, language } = settings
  const isUsable = (id: string) =>
    !!resolveEffectiveApiKey(mergeSharedOAuthProviderSettings(id, providers), platform.type)
  const likeGemini = customProviders.filter(
    ({ id, type }) => type === ModelProviderType.Gemini && !!providers[id]?.models?.length,
  )
  const load = async (provider: string, isNeeded: boolean) => {
    if (!isNeeded) return []
    try {
      return await loadImageModelManifest(provider, { language, serviceKey })
    } catch (error) {
      log.warn(`Failed to load image model manifest for ${provider}`, error)
      return listKnownImageModels(provider)
    }
  }
  const hasGemini = isUsable(ModelProviderEnum.Gemini)
  const hasOpenAI = isUsable(ModelProviderEnum.OpenAI) && allowsOpenAIImageModels(providers)
  // Each may take a while to fail.
  const [hosted, gemini, openAI] = await Promise.all([
    load(ModelProviderEnum.ParlaneAI, !!serviceKey),
    load(ModelProviderEnum.Gemini, hasGemini || likeGemini.length > 0),
    load(ModelProviderEnum.OpenAI, hasOpenAI),
  ])
  const { excludedModels = [] } = providers[ModelProviderEnum.ParlaneAI] ?? {}
  return [
    ...toEntries(
      ModelProviderEnum.ParlaneAI,
      hosted.filter(({ modelId }) => !excludedModels.includes(modelId)),
    ),
    ...[...(hasGemini ? [ModelProviderEnum.Gemini] : []), ...likeGemini.map(({ id }) => id)].flatMap(id =>
      toEntries(id, mergeImageModelOptions(gemini, listOwnOptions(providers[id]))),
    ),
    ...(hasOpenAI
      ? toEntries(ModelProviderEnum.OpenAI, mergeImageModelOptions(openAI, listOwnOptions(providers.openai)))
      : []),
  ]
}

const listOwnOptions = ({ models = [] }: ProviderSettings = {}) =>
  models.filter(({ type }) => type === 'image').map(providerModelToOption)

const toEntries = (provider: string, options: readonly ImageModelOption[]): ImageModelEntry[] =>
  options.map(({ modelId, displayName }) => ({ provider, modelId, nickname: displayName }))
