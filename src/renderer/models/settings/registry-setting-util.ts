/*
 * Names and lists the models of a provider by its definition, which is looked up at each call, so
 * a replaced definition counts at once.
 */
import type { ProviderModelInfo, ProviderSettings } from '../../../shared/providers/provider-records'
import { getProviderDefinition } from '../../../shared/providers/registry'
import { BaseConfig, getModelName } from './base-config'

/** For the providers that the program knows. */
export class RegistrySettingUtil extends BaseConfig {
  async getCurrentModelDisplayName(
    modelId: string,
    sessionType: string,
    settings: ProviderSettings | undefined,
  ): Promise<string> {
    const definition = getProviderDefinition(this.provider)
    // A missing definition, a missing method and an undefined result all lead to the general form
    // below.
    const name = await definition?.getDisplayName?.(modelId, settings, sessionType)
    return name ?? `${definition?.label || definition?.name || this.provider} (${getModelName(modelId, settings)})`
  }

  async listProviderModels(settings: ProviderSettings): Promise<ProviderModelInfo[]> {
    const definition = getProviderDefinition(this.provider)
    if (!definition) return []
    // The length is checked because an empty list is not nullish: ?? alone would keep it and never
    // reach the defaults.
    const [model] = settings.models?.length ? settings.models : (definition.defaultSettings?.models ?? [])
    return this.askProvider(settings, model?.modelId ?? '')
  }
}
