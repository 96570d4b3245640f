/*
 * Checks that the same model id can lead to different formats on the two gateways.
 */
import { expect, test } from 'vitest'
import { getOpenCodeGoApiStyle, getOpenCodeZenApiStyle } from './api-styles'

// "qwen3-coder" misses the prefix "qwen3." and falls back to chat completions; " GPT-5.4" fits
// after trimming and lowercasing.
test.each([
  ['qwen3.7-max', 'anthropic', 'anthropic'],
  ['qwen3-coder', 'openai', 'openai'],
  ['minimax-m3', 'anthropic', 'openai'],
  ['claude-opus-5', 'openai', 'anthropic'],
  ['gemini-3.7-flash', 'openai', 'google'],
  [' GPT-5.4', 'openai-responses', 'openai-responses'],
  ['muse-spark-1.2', 'openai-responses', 'openai-responses'],
])('%s speaks %s on one gateway and %s on the other', (modelId, go, zen) => {
  expect([getOpenCodeGoApiStyle(modelId), getOpenCodeZenApiStyle(modelId)]).toEqual([go, zen])
})
