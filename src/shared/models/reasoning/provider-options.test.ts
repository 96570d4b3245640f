/*
 * Checks the functions that reduce stored reasoning options to what one model accepts. The tables
 * go provider by provider, each row pairing a model id and stored options with what may be sent;
 * undefined means that nothing is. The last test covers the removal of reasoning options as a
 * whole.
 */
import { describe, expect, test } from 'vitest'
import type { ClaudeParams, GoogleParams, OpenAIParams, ProviderOptions } from '../../settings/session-settings'
import {
  normalizeClaudeReasoningOptions,
  normalizeDeepSeekReasoningEffort,
  normalizeGoogleThinkingConfig,
  normalizeOpenAIReasoningOptions,
  pickOpenAICompatibleReasoningOptions,
  stripReasoningProviderOptions,
} from './provider-options'

describe('a request never holds an option that its model refuses', () => {
  const budget: ClaudeParams = { thinking: { type: 'enabled', budgetTokens: 4096 } }
  const disabled: ClaudeParams = { thinking: { type: 'disabled' } }
  // Opus 4.5 and 5 are steered by effort and lose the thinking record; Sonnet 4 keeps that record
  // and loses the effort. Thinking that is enabled without a budget is dropped.
  test.each<[string, ClaudeParams, ClaudeParams | undefined]>([
    ['claude-opus-4-5', { ...budget, effort: 'max' }, { effort: 'high' }],
    ['claude-opus-5', { ...budget, effort: 'low' }, { effort: 'low' }],
    ['claude-opus-5', disabled, undefined],
    ['claude-sonnet-4', { ...budget, effort: 'low' }, budget],
    ['claude-sonnet-4', { thinking: { type: 'enabled' } }, undefined],
    ['claude-sonnet-4', disabled, disabled],
  ])('%s with %j', (modelId, options, sent) => {
    expect(normalizeClaudeReasoningOptions(modelId, options)).toEqual(sent)
  })

  test.each<[string, OpenAIParams['reasoningEffort'], boolean]>([
    ['gpt-5', 'minimal', true],
    ['gpt-5', 'max', false],
    ['gpt-6-astra', 'none', false],
    ['openai/o3-mini', 'minimal', false],
    ['o3', 'high', true],
    ['o1-preview', 'high', false],
    ['o1-preview', undefined, false],
    ['gpt-5', undefined, true],
  ])('%s with effort %s: %s', (modelId, reasoningEffort, accepted) => {
    // The extra field shows that an accepted record comes back whole, and that a refused effort
    // takes the rest of the record with it.
    const options: OpenAIParams = { reasoningEffort, include: ['x'] }
    expect(normalizeOpenAIReasoningOptions(modelId, options)).toBe(accepted ? options : undefined)
    const picked = pickOpenAICompatibleReasoningOptions(modelId, { openaiCompatible: { reasoningEffort } })
    // Without an effort there is nothing to pick, even where the record itself is accepted.
    expect(picked).toEqual(accepted && reasoningEffort ? { reasoningEffort } : undefined)
  })

  type ThinkingConfig = GoogleParams['thinkingConfig']
  // An unknown level of Gemini 3 falls back to the highest. "gemini-3-ultra" has no known levels,
  // so just the wish for thoughts survives. A budget of 0 is a real value and must not be lost as
  // if it were missing.
  test.each<[string, ThinkingConfig | undefined, ThinkingConfig | undefined]>([
    ['gemini-3.1-pro-preview', { thinkingLevel: 'minimal', thinkingBudget: 5 }, { thinkingLevel: 'high' }],
    ['gemini-3.1-pro-preview', undefined, { thinkingLevel: 'high' }],
    [
      'gemini-3.5-flash',
      { thinkingLevel: 'minimal', includeThoughts: false },
      { thinkingLevel: 'minimal', includeThoughts: false },
    ],
    ['gemini-3-ultra', { thinkingLevel: 'low', includeThoughts: true }, { includeThoughts: true }],
    ['gemini-3-ultra', undefined, undefined],
    ['gemini-2.5-pro', { thinkingLevel: 'low', thinkingBudget: 0 }, { thinkingBudget: 0 }],
    ['gemini-2.5-pro', undefined, undefined],
    ['gemini-3-pro-image-preview', { thinkingLevel: 'low' }, undefined],
  ])('%s with %j', (modelId, config, sent) => {
    expect(normalizeGoogleThinkingConfig(modelId, config)).toEqual(sent)
  })

  // "medium" isn't among the accepted efforts, and v3.2 takes no effort at all.
  test.each([
    ['deepseek-v4-pro', 'xhigh', 'xhigh'],
    ['deepseek-v4-pro', 'medium', undefined],
    ['deepseek-v3.2', 'high', undefined],
  ])('%s with effort %s', (modelId, effort, sent) => {
    expect(normalizeDeepSeekReasoningEffort(modelId, effort)).toBe(sent)
  })
})

test('without the control nothing of reasoning is left, and other options stay', () => {
  const other = { mistral: { safePrompt: true } } as ProviderOptions
  expect(stripReasoningProviderOptions({ ...other, openai: {} })).toEqual(other)
  // A key whose value is undefined counts as present, so this record is stripped down to nothing.
  expect(stripReasoningProviderOptions({ openai: {}, claude: undefined })).toBeUndefined()
  // The same object, not a copy, when there is nothing to remove.
  expect(stripReasoningProviderOptions(other)).toBe(other)
})
