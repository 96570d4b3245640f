// The user picks a level; each model family has its own way to say it. Both directions stand here side by side.
import type { ProviderOptions } from '../../settings/session-settings'
import {
  getEffectiveProvider,
  isOpenAICompatibleApiStyle,
  isParlaneAIDeepSeekWithOfficialApiStyle,
  type ReasoningModel,
} from './api-style'
import { getReasoningControlCapabilities, type ReasoningControlKind, supportsExplicitDisable } from './capabilities'
import {
  getGoogleThinkingMode,
  getSupportedGoogleThinkingLevels,
  isDeepSeekReasoningEffortModel,
  isDeepSeekReasoningModel,
  matchesAny,
  OPENAI_NONE_EFFORT_MODELS,
} from './model-families'
import { compactProviderOptions, stripReasoningProviderOptions } from './provider-options'

/** "default" sends nothing: the provider's own default applies. */
export type ReasoningControlLevel = 'default' | 'off' | StrengthLevel
type StrengthLevel = 'low' | 'medium' | 'high'

/**
 * The label is what is shown, the level is what is passed on; they differ only for a toggle, whose
 * 'on' carries the level 'high'.
 */
export interface ReasoningControlOption {
  level: ReasoningControlLevel
  label: 'default' | 'off' | 'on' | StrengthLevel
}

// Budgets are tokens.
export const CLAUDE_BUDGET_BY_LEVEL = { low: 1024, medium: 4096, high: 8192 } as const
export const GEMINI_BUDGET_BY_LEVEL = { low: 1024, medium: 8192, high: 24_576 } as const
/**
 * Like the Claude table, this one is also the set of minimums for reading back. Raising an entry
 * changes how earlier choices show: with medium at 5000, a stored 4096 would read as 'low'.
 */
export const QWEN_THINKING_BUDGET_BY_LEVEL = { low: 1024, medium: 4096, high: 8192 } as const
/**
 * Shifted by one step against the level names. normalizeDeepSeekEffortToLevel is the inverse and
 * has to change together with it.
 */
export const DEEPSEEK_EFFORT_BY_LEVEL = { low: 'low', medium: 'high', high: 'max' } as const

/** Where a stored budget begins to read as a level; lower than what is written, since budgets may come from elsewhere. */
const GEMINI_LEVEL_READBACK_MIN = { medium: 4096, high: 10_240 }

/** The entries of the thinking control; none for a model without it. */
export function getReasoningControlOptions(provider: string, model?: ReasoningModel): ReasoningControlOption[] {
  const { supported, kind } = getReasoningControlCapabilities(provider, model)
  if (!supported || !model) return []
  const options: ReasoningControlOption[] = [{ level: 'default', label: 'default' }]
  if (canDisable(provider, model, kind)) options.push({ level: 'off', label: 'off' })
  // The level has to be 'high', because deriveDeepSeekLevel reads plain enabled thinking as 'high'
  // and the choice would otherwise not be found among the options.
  if (kind === 'toggle') return [...options, { level: 'high', label: 'on' }]
  return [...options, ...(['low', 'medium', 'high'] as const).map(level => ({ level, label: level }))]
}

/** The stored options after a choice; nothing when none are left. */
export function getReasoningProviderOptions(
  provider: string,
  model: ReasoningModel | undefined,
  level: ReasoningControlLevel,
  current?: ProviderOptions,
): ProviderOptions | undefined {
  const { supported, kind } = getReasoningControlCapabilities(provider, model)
  if (!supported || !model) return current
  // An "off" that the model cannot express is treated as 'default': the reasoning options are
  // removed and no substitute is written.
  if (level === 'default' || (level === 'off' && !canDisable(provider, model, kind))) {
    return stripReasoningProviderOptions(current)
  }
  // The hosted service keeps its DeepSeek choice under claude, openai or deepseek, depending on
  // the style. Stripping first prevents a choice made in one style from staying behind after the
  // model moves to another.
  const kept = isParlaneAIDeepSeekWithOfficialApiStyle(provider, model)
    ? stripReasoningProviderOptions(current)
    : current
  // The merge is one level deep: a written entry such as openai replaces the stored one whole, so
  // a summary or include list from an earlier choice does not linger inside it.
  return compactProviderOptions({ ...kept, ...writeLevel(provider, model, kind, level) })
}

/** The level to show for stored options. */
export function getReasoningControlLevel(
  provider: string,
  model: ReasoningModel | undefined,
  options: ProviderOptions | undefined,
): ReasoningControlLevel {
  const level = deriveReasoningControlLevel(provider, model, options)
  if (level !== 'off' || !model) return level
  // Keeps the shown level among the offered ones. A stored "off" can outlive a change of model,
  // and for a model without that entry it shows as 'default'.
  return canDisable(provider, model, getReasoningControlCapabilities(provider, model).kind) ? 'off' : 'default'
}

/**
 * Reads what the options say without asking whether the model can be switched off, so it may
 * return 'off' where getReasoningControlLevel returns 'default'.
 */
export function deriveReasoningControlLevel(
  provider: string,
  model: ReasoningModel | undefined,
  options: ProviderOptions | undefined,
): ReasoningControlLevel {
  const { supported, kind } = getReasoningControlCapabilities(provider, model)
  if (!supported || !model || !options) return 'default'
  return readLevel(provider, model, kind, options)
}

function canDisable(provider: string, model: ReasoningModel, kind: ReasoningControlKind): boolean {
  // Asks under the effective provider: a custom service with a model in style 'google' follows the
  // rules of 'gemini', not those of its own id.
  return supportsExplicitDisable(kind, getEffectiveProvider(provider, model), model.modelId)
}

/**
 * Expects a supported model, and 'off' only where canDisable agrees; getReasoningProviderOptions
 * checks both before the call. Whatever is written here must be found again by readLevel under the
 * same key.
 */
function writeLevel(
  provider: string,
  model: ReasoningModel,
  kind: ReasoningControlKind,
  level: 'off' | StrengthLevel,
): ProviderOptions {
  const { modelId, apiStyle } = model
  const type = level === 'off' ? 'disabled' : 'enabled'

  // DeepSeek goes before the switch, since its effective provider may be 'claude' or 'openai'
  // while its options have a different shape. A DeepSeek model at OpenRouter matches none of the
  // inner cases and falls through to the switch.
  if (isDeepSeekReasoningModel(modelId)) {
    // Undefined for "off" and for models without effort grades; the spreads below then add no
    // effort key at all.
    const effort =
      level !== 'off' && isDeepSeekReasoningEffortModel(modelId) ? DEEPSEEK_EFFORT_BY_LEVEL[level] : undefined
    const hosted = isParlaneAIDeepSeekWithOfficialApiStyle(provider, model)
    if (hosted && apiStyle === 'anthropic') return { claude: { thinking: { type }, ...(effort && { effort }) } }
    if (hosted && apiStyle === 'openai-responses') {
      // In this style only models with effort grades count as hosted, so the effort is missing
      // here just for "off", and 'none' is the right word for it.
      return { openai: { reasoningEffort: effort ?? 'none', forceReasoning: true } }
    }
    if (hosted || provider === 'deepseek' || isOpenAICompatibleApiStyle(provider, model)) {
      return { deepseek: { thinking: { type }, ...(effort && { reasoningEffort: effort }) } }
    }
  }

  const effectiveProvider = getEffectiveProvider(provider, model)
  switch (effectiveProvider) {
    case 'claude':
      if (level === 'off') return { claude: { thinking: { type, budgetTokens: 0 } } }
      // The effort kinds have no "off", so the branch above is reached only with a budget.
      if (kind !== 'budget') return { claude: { effort: level } }
      return { claude: { thinking: { type, budgetTokens: CLAUDE_BUDGET_BY_LEVEL[level] } } }
    case 'openai':
    case 'azure':
    case 'openai-responses':
      if (level === 'off') {
        // The word for "off" depends on the model: gpt-5.1 gets 'none', gpt-5 gets 'minimal'.
        return { openai: { reasoningEffort: getOpenAIReasoningEffort(modelId, level), forceReasoning: true } }
      }
      if (effectiveProvider !== 'openai-responses') return { openai: { reasoningEffort: level } }
      return { openai: { ...encryptedReasoning, reasoningEffort: level, reasoningSummary: 'auto' } }
    case 'xAI':
      // xAI choices are stored under the openai key, which is why readLevel handles xAI together
      // with the OpenAI providers.
      if (level === 'off') return { openai: { reasoningEffort: 'none', forceReasoning: true } }
      return { openai: { ...encryptedReasoning, reasoningEffort: level } }
    case 'openrouter':
      if (level === 'off') return { openrouter: { reasoning: { enabled: false, exclude: true } } }
      return { openrouter: { reasoning: { effort: level, exclude: false } } }
    case 'gemini':
      if (level === 'off') return { google: { thinkingConfig: getGoogleOffThinkingConfig(modelId) } }
      if (kind === 'level') return { google: { thinkingConfig: { thinkingLevel: level, includeThoughts: true } } }
      return { google: { thinkingConfig: { thinkingBudget: GEMINI_BUDGET_BY_LEVEL[level], includeThoughts: true } } }
    case 'qwen':
    case 'qwen-portal':
      if (level === 'off') return { openaiCompatible: { enable_thinking: false } }
      return {
        openaiCompatible: { enable_thinking: true, thinking_budget: QWEN_THINKING_BUDGET_BY_LEVEL[level] },
      }
    default:
      return {}
  }
}

/** Responses are not stored at the provider, so the reasoning comes back encrypted and is sent again. */
const encryptedReasoning = { include: ['reasoning.encrypted_content'], forceReasoning: true }

/**
 * The counterpart of writeLevel, with the same order of cases. It must also cope with options from
 * elsewhere, so missing fields and values in between are given a meaning here.
 */
function readLevel(
  provider: string,
  model: ReasoningModel,
  kind: ReasoningControlKind,
  { claude, openai, google, deepseek, openaiCompatible, openrouter }: ProviderOptions,
): ReasoningControlLevel {
  const { modelId, apiStyle } = model

  if (isDeepSeekReasoningModel(modelId)) {
    const hosted = isParlaneAIDeepSeekWithOfficialApiStyle(provider, model)
    if (hosted && apiStyle === 'anthropic') {
      return deriveDeepSeekLevel(modelId, claude?.thinking?.type, claude?.effort)
    }
    if (hosted && apiStyle === 'openai-responses') {
      return deriveDeepSeekResponsesLevel(modelId, openai?.reasoningEffort)
    }
    if (hosted || isOpenAICompatibleApiStyle(provider, model)) {
      // The current deepseek entry wins; the legacy field is consulted only if that entry has no
      // thinking type.
      const type = deepseek?.thinking?.type ?? getLegacyOpenAICompatibleThinkingType(openaiCompatible?.reasoning)
      return deriveDeepSeekLevel(modelId, type, deepseek?.reasoningEffort)
    }
    if (provider === 'deepseek')
      return deriveDeepSeekLevel(modelId, deepseek?.thinking?.type, deepseek?.reasoningEffort)
  }

  switch (getEffectiveProvider(provider, model)) {
    case 'claude':
      if (kind !== 'budget') return normalizeEffortToLevel(claude?.effort)
      if (!claude?.thinking) return 'default'
      if (claude.thinking.type !== 'enabled') return 'off'
      // Enabled thinking without a budget counts as 0 tokens and therefore reads as 'low', not as
      // 'off'.
      return levelOfBudget(claude.thinking.budgetTokens ?? 0, CLAUDE_BUDGET_BY_LEVEL)
    case 'openai':
    case 'azure':
    case 'openai-responses':
    case 'xAI':
      return normalizeEffortToLevel(openai?.reasoningEffort)
    case 'openrouter':
      if (!openrouter?.reasoning) return 'default'
      return openrouter.reasoning.enabled === false ? 'off' : normalizeEffortToLevel(openrouter.reasoning.effort)
    case 'gemini': {
      if (!google?.thinkingConfig) return 'default'
      const { includeThoughts, thinkingLevel, thinkingBudget = 0 } = google.thinkingConfig
      // Has to come before the level is read: "off" for gemini-3-pro is stored as thinkingLevel
      // 'low' with includeThoughts false, and would otherwise show as 'low'.
      if (includeThoughts === false) return 'off'
      if (thinkingLevel && thinkingLevel !== 'minimal') return thinkingLevel
      // Reached without a level or with 'minimal'. A missing budget has become 0 by then, so
      // 'minimal' alone reads as 'off', as does a negative budget.
      return thinkingBudget <= 0 ? 'off' : levelOfBudget(thinkingBudget, GEMINI_LEVEL_READBACK_MIN)
    }
    case 'qwen':
    case 'qwen-portal':
      if (openaiCompatible?.enable_thinking === false) return 'off'
      // Not mentioned is different from switched off: only an explicit false reads as 'off', a
      // missing value as 'default'.
      if (!openaiCompatible?.enable_thinking) return 'default'
      return levelOfBudget(openaiCompatible.thinking_budget ?? 0, QWEN_THINKING_BUDGET_BY_LEVEL)
    default:
      return 'default'
  }
}

/**
 * Tests the higher minimum first, so medium must not exceed high. Anything below medium is 'low',
 * even 0; callers that mean "off" by 0 must sort it out beforehand.
 */
function levelOfBudget(tokens: number, minimum: { medium: number; high: number }): StrengthLevel {
  if (tokens >= minimum.high) return 'high'
  return tokens >= minimum.medium ? 'medium' : 'low'
}

export function normalizeEffortToLevel(effort: string | undefined): ReasoningControlLevel {
  if (!effort) return 'default'
  if (effort === 'none' || effort === 'minimal') return 'off'
  // Stronger or unknown efforts end up as 'high', so a stored 'xhigh' still shows a level the
  // control offers.
  return effort === 'low' || effort === 'medium' ? effort : 'high'
}

/**
 * Separate from normalizeEffortToLevel because the same word means another level here: 'high'
 * reads as 'medium', and 'max' as 'high'. An unknown effort gives 'default'.
 */
export function normalizeDeepSeekEffortToLevel(effort: string | undefined): ReasoningControlLevel {
  if (effort === 'low') return 'low'
  if (effort === 'high') return 'medium'
  return effort === 'max' || effort === 'xhigh' ? 'high' : 'default'
}

export function deriveDeepSeekLevel(
  modelId: string,
  thinkingType: 'enabled' | 'disabled' | undefined,
  effort: string | undefined,
): ReasoningControlLevel {
  // Disabled thinking outranks an effort that may still be stored beside it. For models with
  // effort grades, enabled thinking without an effort then reads as 'default'.
  if (thinkingType === 'disabled') return 'off'
  if (isDeepSeekReasoningEffortModel(modelId)) return normalizeDeepSeekEffortToLevel(effort)
  return thinkingType === 'enabled' ? 'high' : 'default'
}

export function deriveDeepSeekResponsesLevel(modelId: string, effort: string | undefined): ReasoningControlLevel {
  if (!isDeepSeekReasoningEffortModel(modelId)) return 'default'
  // This format has no thinking type, so "off" is recognised by the effort 'none', which the
  // DeepSeek normalizer alone would turn into 'default'.
  return effort === 'none' ? 'off' : normalizeDeepSeekEffortToLevel(effort)
}

export function getOpenAIReasoningEffort(modelId: string, level: 'off' | StrengthLevel) {
  if (level !== 'off') return level
  return matchesAny(modelId, OPENAI_NONE_EFFORT_MODELS) ? 'none' : 'minimal'
}

export function getGoogleOffThinkingConfig(modelId: string) {
  // Models steered by level get the lowest level they support instead of a budget of 0: 'minimal'
  // for gemini-3-flash, 'low' for gemini-3-pro. The hidden thoughts are what marks the choice as
  // "off" when it is read back.
  if (getGoogleThinkingMode(modelId) !== 'level') return { thinkingBudget: 0, includeThoughts: false }
  const hasMinimal = getSupportedGoogleThinkingLevels(modelId).includes('minimal')
  return { thinkingLevel: hasMinimal ? ('minimal' as const) : ('low' as const), includeThoughts: false }
}

/** How older versions stored the choice for DeepSeek models of compatible services. */
export function getLegacyOpenAICompatibleThinkingType(
  reasoning: { enabled?: boolean; exclude?: boolean } | undefined,
): 'enabled' | 'disabled' | undefined {
  if (!reasoning) return undefined
  // Excluded reasoning counts as disabled even if enabled is true, so this test must come first.
  // An object that sets neither field says nothing and gives undefined.
  if (reasoning.enabled === false || reasoning.exclude === true) return 'disabled'
  return reasoning.enabled === true ? 'enabled' : undefined
}
