/*
 * Supplies the settings utils from the running application, reading the settings at each call so
 * that a new key or language counts at once.
 */
import { rendererApplication } from '../../platform/application'
import { createModelDependencies } from '../dependencies/page-model-dependencies'
import { getModelManifest } from '../hosted/model-lists'
import { toProviderModelInfo } from '../lists/hosted-models'
import { modelRegistry } from '../registry/current-registry'
import type { ModelSources } from './base-config'

export const pageSources: ModelSources = {
  getProviders: () => rendererApplication.settings.getSettings().providers ?? {},
  createModelDependencies: () => createModelDependencies(),
  loadRegistry: () => modelRegistry.forceRefreshRegistry(),
  async getModelManifest(aiProvider) {
    const { serviceKey, language } = rendererApplication.settings.getSettings()
    // A method's name is not in scope inside its own body, so this calls the imported function and
    // not itself.
    const { models } = await getModelManifest({ aiProvider, serviceKey, language })
    return { models: models.map(toProviderModelInfo) }
  },
}
