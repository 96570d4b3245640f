import type { ModelDependencies } from '../../../shared/models/call/model-dependencies'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import { ModelFactory } from '../../core/model-factory'
import { rendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { modelRegistry } from '../registry/current-registry'
import { createModelDependencies } from './page-model-dependencies'

export const currentModelFactory = new ModelFactory({
  settingsRepository: { getSettings: () => rendererApplication.settings.getSettings() },
  loadConfig: () => platform.getConfig(),
  createDependencies: () => createModelDependencies(),
  resolveModel: async (...choice): Promise<ModelObject> => (await loadModels()).getModel(...choice),
})

/**
 * The SDK with all its providers is large, and so is the catalogue, by which the first message knows its window. The page
 * starts without them and loads them when it has nothing else to do.
 */
export async function loadModels() {
  const [models] = await Promise.all([import('../../../shared/models/get-model'), modelRegistry.loadRegistry()])
  return models
}

/** The model object for what a chat has chosen, with the settings of this moment. */
export async function createModel(settings: SessionSettings, dependencies?: ModelDependencies): Promise<ModelObject> {
  return await currentModelFactory.createModel(settings, dependencies)
}
