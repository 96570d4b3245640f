// How full a model's context is, and from when on it counts as full. All sizes are tokens.
import type { Message } from '../../../shared/session/message'
import { DEFAULT_COMPACTION_THRESHOLD, type Settings } from '../../../shared/settings/settings'
import type { AttachmentRules } from '../tokens/attachment-counts'
import { sumCachedTokensFromMessages } from '../tokens/message-tokens'
import type { ToolCleanupMode } from './clean-tool-results'
import { getConfiguredContextWindow, getModelContextWindow } from './context-window'

/** Kept free for the reply. */
export const OUTPUT_RESERVE_TOKENS = 32_000
/** For models that the registry does not know. */
export const FALLBACK_CONTEXT_WINDOW_TOKENS = 128_000
/** Old tool results are cleared from this share of the threshold on. */
export const TOOL_RESULT_STUB_PRESSURE_RATIO = 0.8

interface ContextModel {
  modelId?: string
  /** The one that the user has set for the model. */
  contextWindow?: number
  compactionThreshold?: number
}

export interface ContextPressure {
  contextTokens: number
  thresholdTokens: number | undefined
  toolCleanupMode: ToolCleanupMode
}

export function assessContextPressure({
  contextMessages,
  rules,
  ...model
}: ContextModel & {
  contextMessages: readonly Message[]
  rules?: AttachmentRules
}): ContextPressure {
  const contextTokens = sumCachedTokensFromMessages(contextMessages, model, rules)
  const thresholdTokens = model.modelId ? getThreshold(model).thresholdTokens : undefined
  const isPressing =
    thresholdTokens !== undefined && contextTokens >= Math.floor(thresholdTokens * TOOL_RESULT_STUB_PRESSURE_RATIO)
  return { contextTokens, thresholdTokens, toolCleanupMode: isPressing ? 'stub-old-results' : 'none' }
}

type PressureSettings = Pick<Settings, 'providers' | 'customProviders' | 'compactionThreshold'>

/** Whether old tool results have to make room, by the limits that people have set. */
export function chooseToolCleanup(model: ChosenModel, settings: PressureSettings, rules?: AttachmentRules) {
  const limits = describeModel(model, settings)
  return (contextMessages: readonly Message[]): ToolCleanupMode =>
    assessContextPressure({ contextMessages, rules, ...limits }).toolCleanupMode
}

/** From how many tokens on the model's context counts as full, by the limits that people have set. */
export function getContextThreshold(model: ChosenModel, settings: PressureSettings): number | undefined {
  return model.modelId ? getThreshold(describeModel(model, settings)).thresholdTokens : undefined
}

interface ChosenModel {
  provider?: string
  modelId?: string
}

function describeModel({ provider = '', modelId }: ChosenModel, settings: PressureSettings): ContextModel {
  const contextWindow = modelId ? getConfiguredContextWindow(settings, provider, modelId) : undefined
  return { modelId, contextWindow, compactionThreshold: settings.compactionThreshold }
}

export interface OverflowCheck {
  isOverflow: boolean
  contextWindow: number | undefined
  thresholdTokens: number | undefined
  currentTokens: number
}

export function checkOverflow({
  tokens,
  modelId,
  settings,
  contextWindow,
}: {
  tokens: number
  modelId: string
  settings: { compactionThreshold?: number }
  contextWindow?: number
}): OverflowCheck {
  if (tokens <= 0) {
    return { isOverflow: false, contextWindow: undefined, thresholdTokens: undefined, currentTokens: tokens }
  }
  const limits = getThreshold({ modelId, contextWindow, compactionThreshold: settings.compactionThreshold })
  const isOverflow = limits.thresholdTokens !== undefined && tokens > limits.thresholdTokens
  return { isOverflow, ...limits, currentTokens: tokens }
}

function getThreshold({
  modelId = '',
  contextWindow = getModelContextWindow(modelId) ?? FALLBACK_CONTEXT_WINDOW_TOKENS,
  compactionThreshold = DEFAULT_COMPACTION_THRESHOLD,
}: ContextModel) {
  const usable = Math.max(contextWindow - OUTPUT_RESERVE_TOKENS, Math.floor(contextWindow / 2))
  return { contextWindow, thresholdTokens: usable > 0 ? Math.floor(usable * compactionThreshold) : undefined }
}
