import type { ModelDependencies } from '../../../shared/models/call/model-dependencies'
import { enrichModelsFromRegistry } from '../../../shared/models/registry/model-registry'
import { getDiscoveredModels, getProviderModelsFromRegistry } from '../../../shared/models/registry/provider-models'
import type {
  CustomProviderBaseInfo,
  ProviderBaseInfo,
  ProviderModelInfo,
  ProviderSettings,
} from '../../../shared/providers/provider-records'
import { getProviderDefinition } from '../../../shared/providers/registry'
import { getLogger } from '../../platform/logging/logger'

const log = getLogger('provider-settings')

/** Where the lists of models come from, beside the provider itself. */
export interface ModelSources {
  /** The stored settings of all providers. */
  getProviders: () => Readonly<Record<string, ProviderSettings>>
  createModelDependencies: () => Promise<ModelDependencies>
  /** Resolves when the newest catalogue of models is in place. */
  loadRegistry: () => Promise<void>
  /** The models that the hosted service names for a provider. */
  getModelManifest: (providerId: string) => Promise<{ models?: ProviderModelInfo[] }>
}

/** What the screens need of a provider whatever its kind: a name for each model, and the models it offers. */
export abstract class BaseConfig {
  constructor(
    readonly provider: string,
    private readonly sources: ModelSources,
  ) {}

  abstract getCurrentModelDisplayName(
    modelId: string,
    sessionType: string,
    settings: ProviderSettings | undefined,
    baseInfo: ProviderBaseInfo | undefined,
  ): Promise<string>

  /** Asks the provider itself, and fails as it does. */
  abstract listProviderModels(settings: ProviderSettings): Promise<ProviderModelInfo[]>

  async listRemoteProviderModels(): Promise<ProviderModelInfo[]> {
    return this.listOrNothing(async () => (await this.sources.getModelManifest(this.provider)).models ?? [])
  }

  /** All that can be offered for the provider, first what the user has already. Sources that fail are left out. */
  async getMergeOptionGroups(settings: ProviderSettings): Promise<ProviderModelInfo[]> {
    const { modelsDevProviderId, curatedModelIds } = getProviderDefinition(this.provider) ?? {}
    const curatedIds = modelsDevProviderId ? curatedModelIds : undefined
    const [manifest, listed] = await Promise.all([
      this.listRemoteProviderModels(),
      this.listOrNothing(() => this.listProviderModels(settings)),
      modelsDevProviderId && this.sources.loadRegistry(),
    ])
    const known = curatedIds && !listed.length ? getProviderModelsFromRegistry(this.provider) : []
    const curated = new Set(curatedIds?.map(modelId => modelId.toLowerCase()))
    const own = known.length ? known.filter(({ modelId }) => curated.has(modelId.toLowerCase())) : listed

    const merged = this.mergeOptionGroups(settings.models ?? [], [...manifest, ...own])
    const models = enrichModelsFromRegistry(merged, this.provider)
    if (!curatedIds || known.length) return models
    const modelIds = models.map(({ modelId }) => modelId)
    return [...models, ...getDiscoveredModels(this.provider, curatedIds, modelIds)]
  }

  /** What the user set up stays as it is and in front. */
  mergeOptionGroups(configured: ProviderModelInfo[], candidates: ProviderModelInfo[]): ProviderModelInfo[] {
    const modelIds = new Set(configured.map(({ modelId }) => modelId))
    const added = candidates.filter(({ modelId }) => !modelIds.has(modelId) && modelIds.add(modelId))
    return [...configured, ...added]
  }

  /** The same model object that a chat would get answers, so host, path and credential are those of a chat. */
  protected async askProvider(
    settings: ProviderSettings,
    modelId: string,
    customProvider?: CustomProviderBaseInfo,
  ): Promise<ProviderModelInfo[]> {
    // The model layer is large, and screens that only show names do without it.
    const { getModel } = await import('../../../shared/models/get-model')
    const stored = this.sources.getProviders()
    const model = getModel(
      { provider: this.provider, modelId },
      {
        providers: { ...stored, [this.provider]: { ...stored[this.provider], ...settings } },
        customProviders: customProvider && [customProvider],
      },
      { uuid: '' },
      await this.sources.createModelDependencies(),
    )
    return (await model.listModels?.()) ?? []
  }

  private async listOrNothing(list: () => Promise<ProviderModelInfo[]>): Promise<ProviderModelInfo[]> {
    try {
      return await list()
    } catch (error) {
      log.warn(`No list of models for ${this.provider}:`, error)
      return []
    }
  }
}

/** How a model is called beside the name of its provider. */
export function getModelName(modelId: string, settings: ProviderSettings | undefined): string {
  return settings?.models?.find(model => model.modelId === modelId)?.nickname || modelId
}
