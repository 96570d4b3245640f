/*
 * Tests the translation between the level a user picks and the options stored for each provider,
 * in both directions. The first group writes each offered level and reads it back, which holds the
 * two directions together without looking at the format. The second group fixes the exact options
 * written, since a matching mistake on both sides would survive the round trip. The remaining
 * tests read options that the control did not write itself and check that a model without the
 * control leaves its options alone.
 */
import { describe, expect, test } from 'vitest'
import type { ModelApiStyle } from '../../providers/provider-records'
import type { ProviderOptions } from '../../settings/session-settings'
import {
  getReasoningControlLevel,
  getReasoningControlOptions,
  getReasoningProviderOptions,
  type ReasoningControlLevel,
} from './levels'

type Case = [provider: string, modelId: string, apiStyle?: ModelApiStyle]

/**
 * Labels of a model that can be switched off; the next list is for models that cannot, and the
 * last for those that know no grades.
 */
const all = ['default', 'off', 'low', 'medium', 'high']
const always = ['default', 'low', 'medium', 'high']
const toggle = ['default', 'off', 'on']

describe('a chosen level reads back as it was chosen', () => {
  test.each<[string[], Case]>([
    [all, ['claude', 'claude-sonnet-4-5']],
    [always, ['claude', 'claude-opus-4-5']],
    [always, ['my-service', 'claude-opus-5', 'anthropic']],
    [all, ['openai', 'gpt-5']],
    [always, ['openai', 'gpt-6-luna']],
    [always, ['azure', 'o3']],
    [all, ['openai-responses', 'gpt-5.1']],
    [all, ['xAI', 'grok-4.3']],
    [all, ['openrouter', 'openai/gpt-6-luna']],
    [all, ['gemini', 'gemini-2.5-flash']],
    [always, ['gemini', 'models/gemini-2.5-pro']],
    [all, ['gemini', 'gemini-3-pro']],
    [all, ['parlane-ai', 'gemini-3-flash', 'google']],
    [toggle, ['deepseek', 'deepseek-reasoner']],
    [all, ['deepseek', 'deepseek-v4-pro']],
    [all, ['orvenna', 'deepseek-v4.1-flash', 'openai']],
    [all, ['parlane-ai', 'deepseek-v4-flash']],
    [all, ['parlane-ai', 'deepseek-v4-flash', 'anthropic']],
    [toggle, ['parlane-ai', 'deepseek-r1', 'anthropic']],
    [all, ['parlane-ai', 'deepseek-v4-flash', 'openai-responses']],
    [all, ['qwen', 'qwen3-max']],
    [[], ['openai', 'gpt-4o']],
  ])('%j of %j', (labels, [provider, modelId, apiStyle]) => {
    const model = { modelId, apiStyle }
    const options = getReasoningControlOptions(provider, model)
    expect(options.map(({ label }) => label)).toEqual(labels)
    // Each write starts from options that already hold a choice for OpenRouter. In the openrouter
    // row, 'default' reads back correctly only if this 'low' has been removed, and 'high' only if
    // it has been replaced.
    const earlier: ProviderOptions = { openrouter: { reasoning: { effort: 'low' } } }
    // Runs over the offered levels, not the labels, so the entry 'on' is tested as the level
    // 'high'. For gpt-4o the list is empty and the loop does nothing.
    for (const { level } of options) {
      const stored = getReasoningProviderOptions(provider, model, level, earlier)
      expect(getReasoningControlLevel(provider, model, stored)).toBe(level)
    }
  })
})

describe('what is written', () => {
  // A few rows are less obvious. "off" for o3 cannot be said, so it counts as 'default' and
  // nothing is left to store. "off" for gemini-3-pro is written as the level 'low' with thoughts
  // hidden, since that model has no 'minimal'. DeepSeek's efforts sit one step higher than the
  // levels, so 'medium' is written as 'high'.
  test.each<[Case, ReasoningControlLevel, ProviderOptions | undefined]>([
    [['claude', 'claude-sonnet-4'], 'high', { claude: { thinking: { type: 'enabled', budgetTokens: 8192 } } }],
    [['claude', 'claude-opus-5'], 'low', { claude: { effort: 'low' } }],
    [['openai', 'gpt-5'], 'off', { openai: { reasoningEffort: 'minimal', forceReasoning: true } }],
    [['openai', 'gpt-5.1'], 'off', { openai: { reasoningEffort: 'none', forceReasoning: true } }],
    [['openai', 'o3'], 'off', undefined],
    [
      ['openai-responses', 'gpt-5'],
      'medium',
      {
        openai: {
          reasoningEffort: 'medium',
          reasoningSummary: 'auto',
          include: ['reasoning.encrypted_content'],
          forceReasoning: true,
        },
      },
    ],
    [
      ['gemini', 'gemini-3-pro'],
      'off',
      { google: { thinkingConfig: { thinkingLevel: 'low', includeThoughts: false } } },
    ],
    [
      ['gemini', 'gemini-3-flash'],
      'off',
      { google: { thinkingConfig: { thinkingLevel: 'minimal', includeThoughts: false } } },
    ],
    [
      ['gemini', 'gemini-2.5-flash'],
      'medium',
      { google: { thinkingConfig: { thinkingBudget: 8192, includeThoughts: true } } },
    ],
    [['qwen', 'qwen3-max'], 'medium', { openaiCompatible: { enable_thinking: true, thinking_budget: 4096 } }],
    [
      ['parlane-ai', 'deepseek-v4-pro'],
      'medium',
      { deepseek: { thinking: { type: 'enabled' }, reasoningEffort: 'high' } },
    ],
    [
      ['parlane-ai', 'deepseek-v4-pro', 'anthropic'],
      'high',
      { claude: { thinking: { type: 'enabled' }, effort: 'max' } },
    ],
  ])('%j at "%s"', ([provider, modelId, apiStyle], level, options) => {
    expect(getReasoningProviderOptions(provider, { modelId, apiStyle }, level, undefined)).toEqual(options)
  })
})

// Stored values need not match a written one. A Claude budget of 5000 lies between 4096 and 8192
// and shows 'medium'; a Gemini budget of 2048 is below 4096 and shows 'low'. A budget of 0 would
// read as 'off', but gemini-2.5-pro cannot be switched off, so 'default' is shown.
test.each<[Case, ProviderOptions, ReasoningControlLevel]>([
  [['claude', 'claude-sonnet-4'], { claude: { thinking: { type: 'enabled', budgetTokens: 5000 } } }, 'medium'],
  [['gemini', 'gemini-2.5-flash'], { google: { thinkingConfig: { thinkingBudget: 2048 } } }, 'low'],
  [['gemini', 'gemini-2.5-pro'], { google: { thinkingConfig: { thinkingBudget: 0 } } }, 'default'],
  [['openai', 'gpt-5'], { openai: { reasoningEffort: 'xhigh' } }, 'high'],
  [['orvenna', 'deepseek-r1', 'openai'], { openaiCompatible: { reasoning: { exclude: true } } }, 'off'],
  [['openai', 'gpt-4o'], { openai: { reasoningEffort: 'high' } }, 'default'],
])('options from elsewhere: %j with %j shows "%s"', ([provider, modelId, apiStyle], options, level) => {
  expect(getReasoningControlLevel(provider, { modelId, apiStyle }, options)).toBe(level)
})

test('a model without the control keeps what is stored', () => {
  const stored: ProviderOptions = { openai: { reasoningEffort: 'high' } }
  // Uses toBe, so the very same object must come back, not an equal copy.
  expect(getReasoningProviderOptions('openai', { modelId: 'gpt-4o' }, 'default', stored)).toBe(stored)
})
