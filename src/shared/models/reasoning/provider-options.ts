// What of the stored reasoning options may go into a request: a provider never gets a value that it refuses.
import type { ClaudeParams, GoogleParams, OpenAIParams, ProviderOptions } from '../../settings/session-settings'
import {
  getDefaultGoogleThinkingLevel,
  getGoogleThinkingMode,
  getSupportedGoogleThinkingLevels,
  isDeepSeekReasoningEffortModel,
  matchesAny,
  OPENAI_NO_EFFORT_PARAM_MODELS,
  supportsOpenAIThinkingDisable,
  usesClaudeEffortControl,
} from './model-families'

/**
 * Drives both the compacting and the stripping below. An entry under a key that isn't listed
 * passes through both untouched, even an empty one.
 */
export const REASONING_PROVIDER_OPTION_KEYS = [
  'claude',
  'openai',
  'google',
  'deepseek',
  'openaiCompatible',
  'openrouter',
] as const

/**
 * Other values, such as "medium", are dropped and not mapped to a neighbour.
 */
const DEEPSEEK_REASONING_EFFORTS = ['low', 'high', 'max', 'xhigh']

type GoogleThinkingConfig = GoogleParams['thinkingConfig']

/**
 * Generic so that the caller gets its own narrow effort type back instead of a plain string.
 */
export function normalizeDeepSeekReasoningEffort<T extends string>(
  modelId: string,
  effort: T | undefined,
): T | undefined {
  const accepted = effort && isDeepSeekReasoningEffortModel(modelId) && DEEPSEEK_REASONING_EFFORTS.includes(effort)
  return accepted ? effort : undefined
}

/**
 * Gives a record with either the effort or the thinking, not both, whichever control the model
 * has.
 */
export function normalizeClaudeReasoningOptions(
  modelId: string,
  options: ClaudeParams | undefined,
): ClaudeParams | undefined {
  if (!options) return undefined
  const { thinking, effort } = options
  if (usesClaudeEffortControl(modelId)) {
    // Stored thinking alone is no use to these models, so nothing is sent.
    if (!effort) return undefined
    // The two highest stored efforts are lowered to "high"; the rest pass as they are.
    return { effort: effort === 'xhigh' || effort === 'max' ? 'high' : effort }
  }
  // Enabled thinking needs a budget other than 0. A disabled record passes without one, since it
  // has to reach the model to take effect.
  if (!thinking || (thinking.type === 'enabled' && !thinking.budgetTokens)) return undefined
  return { thinking }
}

/** Models steered by effort refuse the thinking record, also one that says "disabled". */
export function canSendClaudeThinkingDisabled(modelId: string | undefined): boolean {
  return !!modelId && !usesClaudeEffortControl(modelId)
}

/**
 * "minimal" and "none" stand for turning reasoning off, so they depend on whether the model allows
 * that: "gpt-5" takes "minimal", "o3" doesn't. "max" is refused for every model.
 */
export function isOpenAIReasoningEffortSupported(modelId: string, effort: string): boolean {
  if (effort === 'max' || matchesAny(modelId, OPENAI_NO_EFFORT_PARAM_MODELS)) return false
  return (effort !== 'minimal' && effort !== 'none') || supportsOpenAIThinkingDisable(modelId)
}

export function normalizeOpenAIReasoningOptions(
  modelId: string,
  options: OpenAIParams | undefined,
): OpenAIParams | undefined {
  if (!options || matchesAny(modelId, OPENAI_NO_EFFORT_PARAM_MODELS)) return undefined
  const { reasoningEffort } = options
  // A refused effort discards the whole record, its other fields included. A record without an
  // effort passes.
  return reasoningEffort && !isOpenAIReasoningEffortSupported(modelId, reasoningEffort) ? undefined : options
}

export function pickOpenAICompatibleReasoningOptions(
  modelId: string,
  options: ProviderOptions | undefined,
): { reasoningEffort: string } | undefined {
  // The first source wins even if its effort is then refused; the second is read just when the
  // first has none.
  const reasoningEffort = options?.openai?.reasoningEffort ?? options?.openaiCompatible?.reasoningEffort
  if (!reasoningEffort || !isOpenAIReasoningEffortSupported(modelId, reasoningEffort)) return undefined
  return { reasoningEffort }
}

/**
 * The thinking type passes for any model id, the effort for those that take one. With type
 * "enabled" and effort "high", "deepseek-v3.2" gets the type alone.
 */
export function pickDeepSeekReasoningOptions(modelId: string, options: ProviderOptions | undefined) {
  const type = options?.deepseek?.thinking?.type
  const reasoningEffort = normalizeDeepSeekReasoningEffort(modelId, options?.deepseek?.reasoningEffort)
  if (!type && !reasoningEffort) return undefined
  // Spreading undefined adds no key, so a missing part leaves no trace in the request.
  return { ...(type && { thinking: { type } }), ...(reasoningEffort && { reasoningEffort }) }
}

/** A model steered by levels always gets one, its highest without a choice. */
export function normalizeGoogleThinkingConfig(
  modelId: string,
  config: GoogleThinkingConfig | undefined,
): GoogleThinkingConfig | undefined {
  const mode = getGoogleThinkingMode(modelId)
  if (mode === 'none') return undefined
  // Compared with undefined because false is a choice of its own and must be sent.
  const includeThoughts = config?.includeThoughts === undefined ? {} : { includeThoughts: config.includeThoughts }
  if (mode === 'budget') {
    if (!config) return undefined
    const { thinkingBudget } = config
    // A budget of 0 is kept for the same reason. A stored level is left out here.
    return { ...(thinkingBudget === undefined ? {} : { thinkingBudget }), ...includeThoughts }
  }
  // A stored level counts just when this model lists it: "minimal" for "gemini-3.1-pro-preview"
  // becomes "high". The budget isn't carried over.
  const thinkingLevel =
    getSupportedGoogleThinkingLevels(modelId).find(level => level === config?.thinkingLevel) ??
    getDefaultGoogleThinkingLevel(modelId)
  if (thinkingLevel) return { thinkingLevel, ...includeThoughts }
  // Reached by a Gemini 3 model without known levels; no level is made up for it.
  return config?.includeThoughts === undefined ? undefined : includeThoughts
}

/** Leaves out empty entries; nothing when no entry is left. */
export function compactProviderOptions(options: ProviderOptions): ProviderOptions | undefined {
  // A shallow copy, as the deletions below would otherwise change the caller's stored settings.
  const compact = { ...options }
  for (const key of REASONING_PROVIDER_OPTION_KEYS) {
    if (!Object.keys(compact[key] ?? {}).length) delete compact[key]
  }
  return Object.keys(compact).length ? compact : undefined
}

/** The options without those of reasoning; the same record when it has none. */
export function stripReasoningProviderOptions(options: ProviderOptions | undefined): ProviderOptions | undefined {
  // `in` also finds keys whose value is undefined, so a record holding such a key is copied and
  // cleaned too.
  if (!options || !REASONING_PROVIDER_OPTION_KEYS.some(key => key in options)) return options
  const rest = { ...options }
  for (const key of REASONING_PROVIDER_OPTION_KEYS) delete rest[key]
  return Object.keys(rest).length ? rest : undefined
}
