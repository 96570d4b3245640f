import type { SessionSettings } from '../../shared/settings/session-settings'
import type { Settings } from '../../shared/settings/settings'

export interface ModelFactoryOptions<Config, Dependencies, Model> {
  settingsRepository: { getSettings(): Settings }
  /** The configuration of this installation. */
  loadConfig: () => Promise<Config>
  /** What a model object needs around it: storage, requests and the like. */
  createDependencies: () => Dependencies | Promise<Dependencies>
  resolveModel: (
    sessionSettings: SessionSettings,
    globalSettings: Settings,
    config: Config,
    dependencies: Dependencies,
  ) => Model
}

/** Makes the model object that a chat's settings ask for, with the global settings of that moment. */
export class ModelFactory<Config, Dependencies, Model> {
  constructor(private readonly options: ModelFactoryOptions<Config, Dependencies, Model>) {}

  async createModel(sessionSettings: SessionSettings, dependencies?: Dependencies): Promise<Model> {
    const { settingsRepository, loadConfig, createDependencies, resolveModel } = this.options
    const globalSettings = settingsRepository.getSettings()
    const config = await loadConfig()
    return resolveModel(sessionSettings, globalSettings, config, dependencies ?? (await createDependencies()))
  }
}
