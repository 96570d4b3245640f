/*
 * Decides whether the reasoning of a model can be steered at a given provider, and by which kind
 * of control. The model's family, told from its id, is first held against the effective provider;
 * a mismatch in request format ends the search with a reason. Otherwise the same pair is matched
 * to a control kind, and no match means no control. The two stages mirror each other, so a family
 * or provider added to one usually needs its counterpart in the other. Whether the control may
 * also say "off" is a separate question, asked with the kind found here.
 */
import {
  getEffectiveProvider,
  isOpenAICompatibleApiStyle,
  isOpenAIStyleEffectiveProvider,
  isOpenCodeGatewayProvider,
  isParlaneAIDeepSeekWithOfficialApiStyle,
  type ReasoningModel,
} from './api-style'
import {
  CLAUDE_ADAPTIVE_EFFORT_MODELS,
  CLAUDE_BUDGET_MODELS,
  CLAUDE_EFFORT_MODELS,
  canDisableGoogleThinking,
  GROK_REASONING_EFFORT_MODELS,
  getGoogleThinkingMode,
  isDeepSeekReasoningEffortModel,
  isDeepSeekReasoningModel,
  isGptEffortModel,
  matchesAny,
  OPENAI_NO_EFFORT_PARAM_MODELS,
  QWEN_THINKING_MODELS,
  supportsOpenAIThinkingDisable,
} from './model-families'

export type ReasoningControlKind =
  | 'toggle'
  | 'budget'
  | 'level'
  | 'openai-effort'
  | 'xai-effort'
  | 'deepseek-effort'
  | 'anthropic-effort'
  | 'anthropic-adaptive-effort'
  | 'openrouter-reasoning'

/** The model could reason, but not through the request format in which this provider offers it. */
export type ApiStyleDisabledReason =
  `requires-${'anthropic' | 'google' | 'openai' | 'deepseek' | 'qwen' | 'xai'}-api-style`

export interface ReasoningControlCapabilities {
  supported: boolean
  /**
   * Means something only while supported is true; otherwise it is the filler 'toggle'.
   */
  kind: ReasoningControlKind
  disabledReason?: ApiStyleDisabledReason
}

/**
 * Handed out by reference to callers, so it must not be changed in place; the refusal with a
 * reason spreads it into a new object.
 */
export const DEFAULT_CAPABILITIES: ReasoningControlCapabilities = { supported: false, kind: 'toggle' }

const CLAUDE_FAMILIES = [...CLAUDE_ADAPTIVE_EFFORT_MODELS, ...CLAUDE_EFFORT_MODELS, ...CLAUDE_BUDGET_MODELS]

/** Whether the user can steer the reasoning of this model, and in which terms. */
export function getReasoningControlCapabilities(
  provider: string | undefined,
  model: ReasoningModel | undefined,
): ReasoningControlCapabilities {
  if (!provider || !model?.modelId) return DEFAULT_CAPABILITIES
  // The refusal comes first because findControlKind cannot explain itself: it would return
  // undefined for a wrong format just as for a model that does not reason.
  const disabledReason = getApiStyleDisabledReason(provider, getEffectiveProvider(provider, model), model)
  if (disabledReason) return { ...DEFAULT_CAPABILITIES, disabledReason }
  const kind = findControlKind(provider, model)
  return kind ? { supported: true, kind } : DEFAULT_CAPABILITIES
}

export function getApiStyleDisabledReason(
  provider: string,
  effectiveProvider: string,
  model: ReasoningModel,
): ApiStyleDisabledReason | undefined {
  const { modelId } = model
  // OpenRouter has one reasoning option for all families. Without this exit,
  // 'anthropic/claude-sonnet-4' would be refused below for not being served by 'claude'.
  if (effectiveProvider === 'openrouter') return undefined
  if (effectiveProvider !== 'claude' && matchesAny(modelId, CLAUDE_FAMILIES)) return 'requires-anthropic-api-style'
  if (effectiveProvider !== 'gemini' && getGoogleThinkingMode(modelId) !== 'none') return 'requires-google-api-style'
  if (!isOpenAIStyleEffectiveProvider(effectiveProvider) && isGptEffortModel(modelId)) {
    return 'requires-openai-api-style'
  }
  // DeepSeek models pass in three ways: at the provider itself, at a service that speaks the
  // OpenAI format, or at parlane-ai in a fitting style. deepseek-r1 at a custom service in style
  // 'anthropic' meets none of them and gets the reason.
  if (
    effectiveProvider !== 'deepseek' &&
    isDeepSeekReasoningModel(modelId) &&
    !isOpenAICompatibleApiStyle(provider, model) &&
    !isParlaneAIDeepSeekWithOfficialApiStyle(provider, model)
  ) {
    return 'requires-deepseek-api-style'
  }
  // The gateways give no reason for Qwen and Grok models, so opencode-go with qwen3.7-max ends
  // without a control and without a reason. The checks above still apply to them, which is why
  // this line stands here and not at the top.
  if (isOpenCodeGatewayProvider(provider)) return undefined
  if (!isQwen(effectiveProvider) && matchesAny(modelId, QWEN_THINKING_MODELS)) return 'requires-qwen-api-style'
  if (effectiveProvider !== 'xAI' && matchesAny(modelId, GROK_REASONING_EFFORT_MODELS)) {
    return 'requires-xai-api-style'
  }
  return undefined
}

/**
 * Also takes the models of OPENAI_NO_EFFORT_PARAM_MODELS, a list that no other check in this
 * module consults.
 */
export function isOpenRouterReasoningModel(model: ReasoningModel | undefined): boolean {
  if (!model?.modelId) return false
  return (
    isDeepSeekReasoningModel(model.modelId) ||
    isGptEffortModel(model.modelId) ||
    matchesAny(model.modelId, [
      ...CLAUDE_FAMILIES,
      ...QWEN_THINKING_MODELS,
      ...GROK_REASONING_EFFORT_MODELS,
      ...OPENAI_NO_EFFORT_PARAM_MODELS,
    ])
  )
}

/** Whether "off" can be said at all; some models always reason. */
export function supportsExplicitDisable(
  kind: ReasoningControlKind,
  effectiveProvider: string,
  modelId: string,
): boolean {
  // The kind is asked before the provider, because both kinds belong to 'claude', for which the
  // last line would answer true.
  if (kind === 'anthropic-adaptive-effort' || kind === 'anthropic-effort') return false
  if (effectiveProvider === 'gemini') return canDisableGoogleThinking(modelId)
  // Providers outside the OpenAI style can say "off"; within it the model decides. So gpt-5 at
  // 'openai' can be switched off, while o3 cannot.
  return !isOpenAIStyleEffectiveProvider(effectiveProvider) || supportsOpenAIThinkingDisable(modelId)
}

function findControlKind(provider: string, model: ReasoningModel): ReasoningControlKind | undefined {
  const { modelId } = model
  const effectiveProvider = getEffectiveProvider(provider, model)
  const deepSeekKind = isDeepSeekReasoningEffortModel(modelId) ? 'deepseek-effort' : 'toggle'

  // Must precede the Claude branch: in style 'anthropic' the effective provider of such a model is
  // 'claude', but its control follows DeepSeek's terms.
  if (isParlaneAIDeepSeekWithOfficialApiStyle(provider, model)) return deepSeekKind
  if (effectiveProvider === 'claude') {
    if (matchesAny(modelId, CLAUDE_ADAPTIVE_EFFORT_MODELS)) return 'anthropic-adaptive-effort'
    if (matchesAny(modelId, CLAUDE_EFFORT_MODELS)) return 'anthropic-effort'
    if (matchesAny(modelId, CLAUDE_BUDGET_MODELS)) return 'budget'
  }
  if (effectiveProvider === 'gemini') {
    const mode = getGoogleThinkingMode(modelId)
    // The remaining modes, 'budget' and 'level', are control kinds under the same names, so the
    // mode is returned as it is.
    if (mode !== 'none') return mode
  }
  if (
    isDeepSeekReasoningModel(modelId) &&
    (effectiveProvider === 'deepseek' || isOpenAICompatibleApiStyle(provider, model))
  ) {
    return deepSeekKind
  }
  if (isOpenAIStyleEffectiveProvider(effectiveProvider) && isGptEffortModel(modelId)) return 'openai-effort'
  if (isQwen(effectiveProvider) && matchesAny(modelId, QWEN_THINKING_MODELS)) return 'budget'
  if (effectiveProvider === 'xAI' && matchesAny(modelId, GROK_REASONING_EFFORT_MODELS)) return 'xai-effort'
  if (effectiveProvider === 'openrouter' && isOpenRouterReasoningModel(model)) return 'openrouter-reasoning'
  return undefined
}

function isQwen(provider: string): boolean {
  return provider === 'qwen' || provider === 'qwen-portal'
}
