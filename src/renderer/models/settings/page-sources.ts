import { rendererApplication } from '../../platform/application'
import { createModelDependencies } from '../dependencies/page-model-dependencies'
import { modelRegistry } from '../registry/current-registry'
import type { ModelSources } from './base-config'

export const pageSources: ModelSources = {
  getProviders: () => rendererApplication.settings.getSettings().providers ?? {},
  createModelDependencies: () => createModelDependencies(),
  loadRegistry: () => modelRegistry.forceRefreshRegistry(),
  // Stands in for the hosted service, which the page doesn't ask yet.
  getModelManifest: async () => ({}),
}
