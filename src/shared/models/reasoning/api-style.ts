// Which request format a model speaks, and whose rules of reasoning therefore apply to it.
import { applyGitHubCopilotModelMetadata } from '../../providers/api-styles'
import {
  type ModelApiStyle,
  ModelProviderEnum,
  type ModelProviderType,
  type ProviderModelInfo,
} from '../../providers/provider-records'
import { isDeepSeekReasoningEffortModel, isDeepSeekThinkingModel } from './model-families'

/** As much of a model's record as the rules of reasoning look at. */
export type ReasoningModel = Pick<ProviderModelInfo, 'modelId' | 'apiStyle'>

const GITHUB_COPILOT = 'github-copilot'

const API_STYLE_BY_PROVIDER_TYPE: Record<ModelProviderType, ModelApiStyle | undefined> = {
  'parlane-ai': undefined, // Its models tell their style themselves.
  claude: 'anthropic',
  gemini: 'google',
  'openai-responses': 'openai-responses',
  openai: 'openai',
}

const BUILTIN_PROVIDER_IDS: ReadonlySet<string> = new Set(Object.values(ModelProviderEnum))

export function isOpenAIStyleEffectiveProvider(provider: string | undefined): boolean {
  return provider === 'openai' || provider === 'openai-responses' || provider === 'azure'
}

/** Providers outside the enumeration; to learn whether the program knows a provider, ask the registry. */
export function isCustomProviderId(provider: string | undefined): provider is string {
  return !!provider && !BUILTIN_PROVIDER_IDS.has(provider)
}

export function isOpenCodeGatewayProvider(provider: string | undefined): boolean {
  return provider === 'opencode-go' || provider === 'opencode-zen'
}

/** One service, many request formats: the model's own style decides. */
export function usesModelApiStyleForReasoning(provider: string | undefined): boolean {
  return provider === 'custom' || servesSeveralApiStyles(provider)
}

export function isOpenAICompatibleApiStyle(provider: string | undefined, model: ReasoningModel | undefined): boolean {
  return servesSeveralApiStyles(provider) && (!model?.apiStyle || model.apiStyle === 'openai')
}

/** The conversation goes out as chat completions, reasoning included. */
export function usesOpenAICompatibleReasoningHistory(
  provider: string | undefined,
  model: ReasoningModel | undefined,
): boolean {
  return model?.apiStyle ? model.apiStyle === 'openai' : usesModelApiStyleForReasoning(provider)
}

export function usesBedrockConverseProtocol(provider: string | undefined): boolean {
  return provider === 'bedrock'
}

/** The hosted service passes DeepSeek's own reasoning options on in these formats. */
export function isParlaneAIDeepSeekWithOfficialApiStyle(
  provider: string | undefined,
  model: ReasoningModel | undefined,
): boolean {
  if (provider !== 'parlane-ai' || !model || !isDeepSeekThinkingModel(model)) return false
  if (model.apiStyle === 'openai-responses') return isDeepSeekReasoningEffortModel(model.modelId)
  return model.apiStyle !== 'google'
}

/** The provider whose rules of reasoning apply, which is not always the one that answers. */
export function getEffectiveProvider(provider: string, model?: ReasoningModel): string {
  if (!model?.apiStyle || !usesModelApiStyleForReasoning(provider)) return provider
  if (model.apiStyle === 'anthropic') return 'claude'
  return model.apiStyle === 'google' ? 'gemini' : model.apiStyle
}

export function apiStyleFromProviderType(type: ModelProviderType | undefined): ModelApiStyle | undefined {
  return type && API_STYLE_BY_PROVIDER_TYPE[type]
}

/** The model with its style filled in, where one can be told. */
export function withResolvedModelApiStyle<T extends ReasoningModel>(
  model: T,
  { providerId, providerType }: { providerId?: string; providerType?: ModelProviderType },
): T {
  if (providerId === GITHUB_COPILOT) return applyGitHubCopilotModelMetadata(model)
  const apiStyle = model.apiStyle ?? apiStyleFromProviderType(providerType)
  return apiStyle === model.apiStyle ? model : { ...model, apiStyle }
}

/** "custom" itself is left out: it is what old settings call a provider without saying which. */
function servesSeveralApiStyles(provider: string | undefined): boolean {
  return provider === 'parlane-ai' || isOpenCodeGatewayProvider(provider) || isCustomProviderId(provider)
}
