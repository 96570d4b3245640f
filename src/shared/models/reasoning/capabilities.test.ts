/*
 * Pins down, for pairs of provider and model, whether the reasoning control is offered, in which
 * form, or for what reason it is withheld. Each row runs through getReasoningControlCapabilities,
 * so the choice of effective provider, the check of the request format and the choice of the kind
 * are tested together. Many rows come in pairs that differ only in style or provider, to show what
 * tips the result.
 */
import { expect, test } from 'vitest'
import type { ModelApiStyle } from '../../providers/provider-records'
import { getReasoningControlCapabilities } from './capabilities'

/**
 * Stands for a provider outside the enumeration, where the model's own style picks the rules:
 * 'anthropic' gives claude-sonnet-4 a budget, 'openai' gives it a reason for refusal.
 */
const CUSTOM = 'my-own-service'

test.each<[string, string, ModelApiStyle | undefined, string | undefined]>([
  ['claude', 'claude-opus-4-5', undefined, 'anthropic-effort'],
  ['claude', 'claude-opus-4-6', undefined, 'budget'],
  ['claude', 'claude-opus-4-7', undefined, 'anthropic-adaptive-effort'],
  ['claude', 'claude-opus-4.7', undefined, undefined],
  ['openrouter', 'anthropic/claude-sonnet-4', undefined, 'openrouter-reasoning'],
  ['openrouter', 'anthropic/claude-sonnet-4', 'anthropic', 'openrouter-reasoning'],
  ['openrouter', 'meta/llama-4', undefined, undefined],
  [CUSTOM, 'claude-sonnet-4', 'anthropic', 'budget'],
  [CUSTOM, 'claude-sonnet-4', 'openai', 'requires-anthropic-api-style'],
  ['parlane-ai', 'claude-opus-5', 'openai', 'requires-anthropic-api-style'],
  ['gemini', 'gemini-2.5-flash', undefined, 'budget'],
  ['gemini', 'gemini-3.1-pro-preview', undefined, 'level'],
  ['gemini', 'gemini-2.5-flash-image', undefined, undefined],
  [CUSTOM, 'gemini-3-pro', 'openai', 'requires-google-api-style'],
  ['openai', 'gpt-5', undefined, 'openai-effort'],
  ['azure', 'gpt-6-luna', undefined, 'openai-effort'],
  ['openai', 'gpt-5-chat-latest', undefined, undefined],
  ['openai', 'gpt-4o', undefined, undefined],
  ['openai', 'o1-mini', undefined, undefined],
  ['groq', 'openai/gpt-oss-120b', undefined, 'requires-openai-api-style'],
  ['deepseek', 'deepseek-chat', undefined, undefined],
  ['deepseek', 'deepseek-reasoner', undefined, 'toggle'],
  ['deepseek', 'deepseek-v4-pro', undefined, 'deepseek-effort'],
  ['orvenna', 'deepseek-v4.1-flash', 'openai', 'deepseek-effort'],
  [CUSTOM, 'deepseek-r1', 'anthropic', 'requires-deepseek-api-style'],
  ['siliconflow', 'deepseek-ai/deepseek-r1', undefined, 'requires-deepseek-api-style'],
  ['parlane-ai', 'deepseek-v4-flash', 'openai-responses', 'deepseek-effort'],
  ['parlane-ai', 'deepseek-reasoner', 'openai-responses', 'requires-deepseek-api-style'],
  ['qwen-portal', 'qwen3-max', undefined, 'budget'],
  [CUSTOM, 'qwen3-max', 'openai', 'requires-qwen-api-style'],
  ['opencode-go', 'qwen3.7-max', undefined, undefined],
  ['xAI', 'grok-4-fast-reasoning-latest', undefined, 'xai-effort'],
  ['xAI', 'grok-4-heavy', undefined, undefined],
  ['', 'gpt-5', undefined, undefined],
])('%s with %s in style %s: %s', (provider, modelId, apiStyle, expected) => {
  const { supported, kind, disabledReason } = getReasoningControlCapabilities(provider, { modelId, apiStyle })
  // An unsupported result still carries the filler kind 'toggle', so the kind is compared only
  // when the control is supported. In a row that expects undefined, the model has neither a
  // control nor a reason.
  expect(supported ? kind : disabledReason).toBe(expected)
})
