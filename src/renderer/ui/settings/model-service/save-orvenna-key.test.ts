/*
 * Checks which typed keys are accepted and what storing a key changes in the settings. Both
 * functions are called directly with plain objects, without a store or a page.
 */
import { expect, test } from 'vitest'
import { ORVENNA_MODELS, ORVENNA_PROVIDER, ORVENNA_PROVIDER_SETTINGS } from '../../../../shared/providers/orvenna'
import { type CustomProviderBaseInfo, ModelProviderType } from '../../../../shared/providers/provider-records'
import { readOrvennaKey, withOrvennaKey } from './save-orvenna-key'

// Covers both sides of the lower limit, 19 and 20 characters after the prefix, and the first
// length above the upper one, 201. Blanks are dropped at the ends, but a line break inside makes
// the key invalid.
test.each([
  ['with 19 characters', `or-${'a'.repeat(19)}`, null],
  ['with 20', `or-${'a'.repeat(20)}`, `or-${'a'.repeat(20)}`],
  ['with 201', `or-${'a'.repeat(201)}`, null],
  ['with blanks around it', `  or-${'aB3_-'.repeat(4)}\n`, `or-${'aB3_-'.repeat(4)}`],
  ['with a line break inside', `or-${'a'.repeat(20)}\nx`, null],
  ['of another service', `sk-${'a'.repeat(30)}`, null],
])('a key %s', (_, typed, key) => expect(readOrvennaKey(typed)).toBe(key))

/**
 * A provider that must come through both changes untouched.
 */
const own: CustomProviderBaseInfo = { id: 'own', name: 'Own', type: ModelProviderType.OpenAI, isCustom: true }

test('a first key sets the provider up and leaves others alone', () => {
  const changed = withOrvennaKey({ customProviders: [own], providers: { own: { apiKey: 'x' } } }, 'or-new')
  expect(changed).toEqual({
    customProviders: [own, ORVENNA_PROVIDER],
    providers: { own: { apiKey: 'x' }, orvenna: { ...ORVENNA_PROVIDER_SETTINGS, apiKey: 'or-new' } },
  })
})

// The renamed provider comes first to show that it is replaced in its place, not moved to the end.
test('stored models stay, but a key never goes to a stored host', () => {
  const models = ORVENNA_MODELS.slice(0, 1)
  const stored = { apiHost: 'https://elsewhere.example', apiPath: '/steal', apiKey: 'or-old', models }
  const renamed = { ...ORVENNA_PROVIDER, name: 'Another' }
  const changed = withOrvennaKey({ customProviders: [renamed, own], providers: { orvenna: stored } }, 'or-new')
  expect(changed).toEqual({
    customProviders: [ORVENNA_PROVIDER, own],
    providers: { orvenna: { ...ORVENNA_PROVIDER_SETTINGS, apiKey: 'or-new', models } },
  })
})
