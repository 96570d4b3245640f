import { rendererApplication } from '../../platform/application'
import { createModelDependencies } from '../dependencies/page-model-dependencies'
import type { ModelSources } from './base-config'

export const pageSources: ModelSources = {
  getProviders: () => rendererApplication.settings.getSettings().providers ?? {},
  createModelDependencies: () => createModelDependencies(),
  // These two stand in for the catalogue of models and for the hosted service, which the page doesn't fetch from yet.
  loadRegistry: async () => {},
  getModelManifest: async () => ({}),
}
