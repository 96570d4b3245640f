import { loadBuiltInRegistry } from '../../../shared/models/registry/model-registry'
import { rendererApplication } from '../../platform/application'
import { createModelDependencies } from '../dependencies/page-model-dependencies'
import type { ModelSources } from './base-config'

export const pageSources: ModelSources = {
  getProviders: () => rendererApplication.settings.getSettings().providers ?? {},
  createModelDependencies: () => createModelDependencies(),
  loadRegistry: loadBuiltInRegistry,
  // Stands in for the hosted service, which the page doesn't ask yet.
  getModelManifest: async () => ({}),
}
