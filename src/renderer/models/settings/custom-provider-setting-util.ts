/*
 * Names and lists the models of a provider that has no definition in the registry. The type given
 * at construction decides the fallback name and the fallback model id, and it goes into the record
 * that the inherited askProvider hands to the model layer.
 */
import {
  ModelProviderType,
  type ProviderBaseInfo,
  type ProviderModelInfo,
  type ProviderSettings,
} from '../../../shared/providers/provider-records'
import { BaseConfig, getModelName, type ModelSources } from './base-config'

const DEFAULT_NAMES: Partial<Record<ModelProviderType, string>> = {
  claude: 'Custom Claude',
  gemini: 'Custom Gemini',
  'openai-responses': 'Custom OpenAI Responses',
}

/** A list needs a model object, and that a model. */
const DEFAULT_MODEL_IDS: Partial<Record<ModelProviderType, string>> = {
  claude: 'claude-3-5-sonnet-20241022',
  gemini: 'gemini-2.0-flash-exp',
}

/** For the providers that the user defined, also for one that is gone while its messages are still there. */
export class CustomProviderSettingUtil extends BaseConfig {
  constructor(
    provider: string,
    sources: ModelSources,
    readonly customProviderType: ModelProviderType = ModelProviderType.OpenAI,
  ) {
    super(provider, sources)
  }

  getDefaultProviderName(): string {
    return DEFAULT_NAMES[this.customProviderType] ?? 'Custom API'
  }

  getDefaultModelId(): string {
    return DEFAULT_MODEL_IDS[this.customProviderType] ?? 'gpt-4o-mini'
  }

  async getCurrentModelDisplayName(
    modelId: string,
    _sessionType: string,
    settings: ProviderSettings | undefined,
    baseInfo: ProviderBaseInfo | undefined,
  ): Promise<string> {
    return `${baseInfo?.name ?? this.getDefaultProviderName()} (${getModelName(modelId, settings)})`
  }

  listProviderModels(settings: ProviderSettings): Promise<ProviderModelInfo[]> {
    // An empty list counts as none, since its first entry is undefined. Without models, type
    // claude asks with claude-3-5-sonnet-20241022 and type openai with gpt-4o-mini.
    const modelId = settings.models?.[0]?.modelId ?? this.getDefaultModelId()
    const { provider: id, customProviderType: type } = this
    // askProvider passes no stored custom providers on, so this record is the only place from
    // which getModel can learn the type.
    return this.askProvider(settings, modelId, { id, name: '', type, isCustom: true })
  }
}
