/*
 * Pins two answers drawn from plain id strings: whether a DeepSeek model is too weak for a tool
 * scope, and whether a Kimi model refuses sampling values. Each row holds the arguments and the
 * expected result.
 */
import { expect, test } from 'vitest'
import { isDeepSeekWeakToolUse, isKimiFixedSamplingModel } from './model-families'

// The distill row would count as weak for its "r1", were it not exempt.
test.each([
  ['deepseek-chat', 'agent', true],
  ['deepseek-chat', 'knowledge-base', false],
  ['deepseek-chat', undefined, false],
  ['deepseek/DeepSeek-V3.2', 'read-file', true],
  ['deepseek-v4', 'agent', false],
  ['deepseek/deepseek-r1-distill-llama-70b', 'agent', false],
  ['deepseek-vl2', 'agent', false],
  ['gpt-5', 'agent', false],
])('%s is too weak for tools in scope %s: %s', (modelId, scope, weak) => {
  expect(isDeepSeekWeakToolUse(modelId, scope)).toBe(weak)
})

test.each([
  ['moonshotai/Kimi-K2.5', 'openrouter', true],
  ['~MoonshotAI/kimi-latest', 'openrouter', true],
  ['kimi-k3', 'ollama', false],
  ['kimi-latest', 'moonshot', false],
])('%s of %s takes no temperature: %s', (modelId, provider, fixed) => {
  expect(isKimiFixedSamplingModel(modelId, provider)).toBe(fixed)
})
