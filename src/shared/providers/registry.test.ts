/*
 * Checks that the registry holds each built-in provider, how it replaces a definition, and how
 * leniently stored models are parsed. The tests share one registry, and the second empties it, so
 * the first has to run before it.
 */
import { readdirSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import { BUILT_IN_PROVIDERS } from './built-in'
import { ModelProviderType, ProviderModelInfoSchema } from './provider-records'
import {
  defineProvider,
  getAllProviders,
  getProviderDefinition,
  getSystemProviders,
  providerRegistry,
} from './registry'

// Gives `console.warn` back, but doesn't refill the registry.
afterEach(() => vi.restoreAllMocks())

test('every provider that has a file is known, once', async () => {
  const files = readdirSync(new URL('built-in', import.meta.url)).map(name => name.replace('.ts', ''))
  // A Set compares by identity, so an equal copy of a definition wouldn't count as known.
  const known = new Set<unknown>(getAllProviders())
  const modules = await Promise.all(files.map(async file => Object.values(await import(`./built-in/${file}.ts`))))
  expect(files.filter((_, index) => !modules[index]?.some(value => known.has(value)))).toEqual([])
  // Two built-in definitions with one id would share a Map entry, leaving this list shorter than
  // `BUILT_IN_PROVIDERS`.
  expect(getAllProviders()).toEqual(BUILT_IN_PROVIDERS)
})

test('a second definition of a provider takes the place of the first, with a warning', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  providerRegistry.clear()
  const [first, other, second] = ['a', 'b', 'a'].map((id, index) => ({
    id,
    name: `${id}${index}`,
    type: ModelProviderType.OpenAI,
    curatedModelIds: ['m'],
  }))
  for (const definition of [first!, other!, second!]) expect(defineProvider(definition)).toBe(definition)

  // Setting an existing Map key keeps its position, hence `a2` before `b1`.
  expect(getAllProviders()).toEqual([second, other])
  expect(getProviderDefinition('a')).toBe(second)
  expect(getSystemProviders().map(({ name }) => name)).toEqual(['a2', 'b1'])
  expect(getSystemProviders()[0]).not.toHaveProperty('curatedModelIds')
  expect(warn.mock.calls).toEqual([['Provider "a" is already registered. Overwriting.']])
})

test('one unknown capability empties the list, since the others may rest on it', () => {
  const stored = { modelId: 'm', capabilities: ['vision', 'audio'], labels: 'new', contextWindow: '8k' }
  // `toEqual` ignores undefined properties, so the unusable `8k` may leave `contextWindow`
  // undefined.
  expect(ProviderModelInfoSchema.parse(stored)).toEqual({ modelId: 'm', capabilities: [], labels: [] })
  // `modelId` has no fallback: without it the whole entry is refused.
  expect(ProviderModelInfoSchema.safeParse({ nickname: 'M' }).success).toBe(false)
})
