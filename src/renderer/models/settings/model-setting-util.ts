/*
 * Chooses by the registry of providers which util answers for a provider, with the sources of the
 * running page unless others are given.
 */
import type { ModelProviderType } from '../../../shared/providers/provider-records'
import { getProviderDefinition } from '../../../shared/providers/registry'
import type { BaseConfig, ModelSources } from './base-config'
import { CustomProviderSettingUtil } from './custom-provider-setting-util'
import { pageSources } from './page-sources'
import { RegistrySettingUtil } from './registry-setting-util'

/** The type counts only for providers that the user defined. */
export function getModelSettingUtil(
  provider: string,
  customProviderType?: ModelProviderType,
  sources: ModelSources = pageSources,
): BaseConfig {
  // A known id such as claude gets the registry's util even when a type is passed, and the type is
  // dropped.
  return getProviderDefinition(provider)
    ? new RegistrySettingUtil(provider, sources)
    : new CustomProviderSettingUtil(provider, sources, customProviderType)
}
