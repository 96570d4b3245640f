/*
 * Follows one settings record through three writes. Both providers use the same model id, so the
 * entries stay apart by provider alone. An empty options record is kept as an entry; undefined
 * removes one.
 */
import { expect, test } from 'vitest'
import { resolveReasoningProviderOptions, setReasoningProviderOptionsForModel } from './stored-options'

test('each model of a session keeps its own options', () => {
  const first = setReasoningProviderOptionsForModel(undefined, 'claude', 'x', { claude: { effort: 'low' } })
  const second = setReasoningProviderOptionsForModel(first, 'openai', 'x', {})
  expect(resolveReasoningProviderOptions(second, 'claude', 'x')).toEqual({ claude: { effort: 'low' } })
  expect(resolveReasoningProviderOptions(second, 'openai', 'x')).toEqual({})

  // Removing one model's entry must leave the other's in place.
  const third = setReasoningProviderOptionsForModel(second, 'claude', 'x', undefined)
  expect(third).toEqual({ providerOptions: undefined, providerOptionsByModel: { 'openai:x': {} } })
  // The old field for all models must really be written over.
  expect(Object.keys(third)).toContain('providerOptions')
})
