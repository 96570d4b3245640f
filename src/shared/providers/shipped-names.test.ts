/*
 * Checks which model names may be told: shipped ones stay, others become `custom`, and a missing
 * model gives `unknown` before the provider is looked at.
 */
import { expect, test } from 'vitest'
import { normalizePlausibleModel } from './shipped-names'

test.each([
  [undefined, undefined, 'unknown'],
  ['openai', 'the-one-for-ann', 'custom'],
  ['orvenna', 'gpt-6-luna', 'gpt-6-luna'],
  ['custom-provider-1', 'gpt-4o', 'custom'],
  [undefined, 'gpt-4o', 'custom'],
  ['parlane-ai', 'parlaneai-4', 'parlaneai-4'],
])('of %s, the model %s is told as %s', (provider, model, told) => {
  expect(normalizePlausibleModel(provider, model)).toBe(told)
})
