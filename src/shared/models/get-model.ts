/*
 * Turns the provider and model that a chat names into a model object. The provider's record and
 * the user's settings are looked up and merged first; together with the key, the sign-in and the
 * model's own settings they form one context, which is handed to the function that builds the
 * model. An empty or unknown provider throws before that context exists.
 */
import { ORVENNA_PROVIDER, ORVENNA_PROVIDER_ID } from '../providers/orvenna'
import type { ProviderBaseInfo, ProviderSettings } from '../providers/provider-records'
import type { SessionSettings } from '../settings/session-settings'
import type { Settings } from '../settings/settings'
import type { ModelDependencies } from './call/model-dependencies'
import { MODEL_CREATORS } from './providers/create-model'
import { createCustomProviderModel } from './providers/custom-provider'
import type { ModelObject } from './providers/model-object'
import { findProvider, getModelConfig, withReasoningApiStyle } from './registry/model-settings'
import {
  hasActiveSignIn,
  mergeSharedOAuthProviderSettings,
  resolveEffectiveApiKey,
} from './sign-in/provider-credentials'
import { createSignIn } from './sign-in/sign-in'

/** Makes the model object for the provider and model that a chat has chosen. */
export function getModel(
  settings: Partial<SessionSettings>,
  globalSettings: Partial<Settings>,
  config: { uuid: string },
  dependencies: ModelDependencies,
): ModelObject {
  // The third argument decides whether a sign-in counts. Host, key and sign-in are then all
  // derived from the same returned setting, so they can't disagree about it.
  const { providerSetting, formattedApiHost, providerBaseInfo } = getProviderSettings(
    settings,
    globalSettings,
    !!dependencies.oauth,
  )
  const { id, type } = providerBaseInfo
  const context = {
    settings,
    globalSettings,
    config,
    dependencies,
    providerSetting,
    formattedApiHost,
    formattedApiPath: providerSetting.apiPath || providerBaseInfo.defaultSettings?.apiPath || '',
    model: withReasoningApiStyle(getModelConfig(settings, globalSettings, id), type, id),
    effectiveApiKey: resolveEffectiveApiKey(providerSetting, dependencies.platformType ?? 'desktop'),
    signIn: createSignIn(id, providerSetting, dependencies),
  }
  // Has to come before the lookup by id, which throws for an id that the table lacks.
  if (providerBaseInfo.isCustom) return createCustomProviderModel(context, type)
  const createModel = MODEL_CREATORS[id]
  if (!createModel) throw new Error(`Cannot find model with provider: ${id}`)
  return createModel(context)
}

/** Without a way to renew them, sign-ins count as if there were none. */
export function getProviderSettings(
  { provider }: Partial<SessionSettings>,
  globalSettings: Partial<Settings>,
  canUseSignIn = false,
): { providerSetting: ProviderSettings; formattedApiHost: string; providerBaseInfo: ProviderBaseInfo } {
  if (!provider) throw new Error('Model provider must not be empty.')
  const providerBaseInfo = findProvider(provider, globalSettings)
  if (!providerBaseInfo) throw new Error(`Cannot find model with provider: ${provider}`)

  let providerSetting = mergeSharedOAuthProviderSettings(provider, globalSettings.providers)
  // Works on a copy, so the user's stored settings keep their mode.
  if (!canUseSignIn) providerSetting = { ...providerSetting, activeAuthMode: undefined }
  if (provider === ORVENNA_PROVIDER_ID) {
    // Imported settings may name another host, which must not get the user's key.
    const { apiHost, apiPath } = ORVENNA_PROVIDER.defaultSettings ?? {}
    // Both keys are overwritten even where the defaults hold no value: an undefined path then ends
    // as an empty string in `getModel`.
    providerSetting = { ...providerSetting, apiHost, apiPath }
  }
  // A sign-in is valid at the provider's own address only.
  const userHost = hasActiveSignIn(providerSetting) ? undefined : providerSetting.apiHost
  // An empty user host falls through to the provider's default, and without either the result is
  // an empty string, not undefined.
  const formattedApiHost = (userHost || providerBaseInfo.defaultSettings?.apiHost || '').trim()
  return { providerSetting, formattedApiHost, providerBaseInfo }
}
