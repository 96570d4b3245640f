import { getModel } from '../../../shared/models/get-model'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import { loadBuiltInRegistry } from '../../../shared/models/registry/model-registry'
import { ModelProviderEnum } from '../../../shared/providers/provider-records'
import { normalizePlausibleModel, normalizePlausibleProvider } from '../../../shared/providers/shipped-names'
import { type SessionSettings, SessionSettingsSchema } from '../../../shared/settings/session-settings'
import { sentry } from '../../crash-reports/crash-reports'
import { getLogger } from '../../logging/logger'
import { getSettings } from '../../store/settings'
import { getConfig } from '../../store/store'
import { createModelDependencies } from './main-model-dependencies'

const log = getLogger('models')

/** A model object over the stored settings, which the page keeps up to date. */
export async function createModel(settings: Partial<SessionSettings>): Promise<ModelObject> {
  await loadBuiltInRegistry()
  return getModel(settings, getSettings(), getConfig(), await createModelDependencies())
}

/** The settings that a new chat would have, for a model that no chat has chosen. */
export function getMergedSettings(provider: string, modelId: string): SessionSettings {
  const settings = getSettings()
  // The hosted service needs no settings but the sign-in, whose absence shows when it is asked.
  if (provider !== ModelProviderEnum.ParlaneAI && !Object.hasOwn(settings.providers ?? {}, provider)) {
    log.error(`[MODEL] Provider not configured: ${provider}`)
    const error = new Error(`provider ${provider} not set`)
    report(error, 'provider_configuration', provider, modelId)
    throw error
  }
  try {
    return SessionSettingsSchema.parse({ ...settings, provider, modelId })
  } catch (error) {
    log.error(`[MODEL] Failed to get merged settings for ${provider}:${modelId}`, error)
    report(error, 'get_merged_settings', provider, modelId)
    throw error
  }
}

function report(error: unknown, operation: string, providerId: string, modelId: string) {
  sentry.withScope(scope => {
    scope.setTag('component', 'knowledge-base-model')
    scope.setTag('operation', operation)
    scope.setExtra('providerId', normalizePlausibleProvider(providerId))
    scope.setExtra('modelId', normalizePlausibleModel(providerId, modelId))
    sentry.captureException(error)
  })
}
