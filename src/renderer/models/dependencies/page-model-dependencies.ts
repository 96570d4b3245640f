import type { ModelDependencies, PlatformType } from '../../../shared/models/call/model-dependencies'
import { createAfetch } from '../../../shared/models/hosted-service'
import { rendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { storage } from '../../platform/storage'
import { StorageKeyGenerator } from '../../platform/storage/storage-keys'
import { getRemoteConfig } from '../../platform/ui-state/remote-config'
import { type ApiRequestClient, apiRequest } from '../request/api-request'
import { RendererSentryAdapter } from './crash-reports'
import { RendererOAuthAdapter } from './oauth-adapter'
import { createDefaultPlatformInfo, type RendererPlatformInfo } from './platform-info'
import { RendererRequestAdapter } from './request-adapter'
import { RendererModelStorageAdapter } from './storage-adapter'

/** Whatever is given takes the place of the page's own. */
export interface ModelDependenciesOptions extends Partial<ModelDependencies> {
  platformInfo?: RendererPlatformInfo
  platformType?: PlatformType
  apiRequestClient?: ApiRequestClient
}

/** What every model object of the page gets. */
export async function createModelDependencies(options: ModelDependenciesOptions = {}): Promise<ModelDependencies> {
  const platformInfo = options.platformInfo ?? (await createDefaultPlatformInfo())
  const { apiRequestClient = apiRequest } = options
  return {
    storage: options.storage ?? new RendererModelStorageAdapter(storage, StorageKeyGenerator.picture),
    request: options.request ?? new RendererRequestAdapter(createAfetch(platformInfo), apiRequestClient),
    sentry: options.sentry ?? new RendererSentryAdapter(),
    getRemoteConfig: options.getRemoteConfig ?? getRemoteConfig,
    oauth: options.oauth ?? new RendererOAuthAdapter(() => rendererApplication.settings, platform),
    platformType: options.platformType ?? platformInfo.type,
  }
}
