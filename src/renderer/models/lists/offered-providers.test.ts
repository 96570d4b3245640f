/*
 * Runs the rules for listing providers over plain settings objects, without a store or a page.
 * Settings go in, ids come out in a fixed order, and favourites are resolved against such a list
 * before they are grouped. Where a test passes its own ids as offered, they replace the program's
 * default, so the rules for providers outside that default can be run as well.
 */
import { expect, test } from 'vitest'
import { ORVENNA_PROVIDER } from '../../../shared/providers/orvenna'
import type { ProviderModelInfo } from '../../../shared/providers/provider-records'
import { createDefaultSettings } from '../../../shared/settings/default-settings'
import type { Settings } from '../../../shared/settings/settings'
import {
  getOfferedProviders,
  getProvidersWithKey,
  groupFavoriteModels,
  listOtherProviders,
  resolveFavoriteModels,
} from './offered-providers'

/**
 * Both stand among the custom providers, which skip the check for a key or a sign-in: only an
 * empty model list drops them.
 */
const withModels = (models: ProviderModelInfo[]) => ({
  customProviders: [ORVENNA_PROVIDER, { ...ORVENNA_PROVIDER, id: 'my-service' }],
  providers: { orvenna: { models, apiKey: 'secret' }, 'my-service': { models } },
})

test('a new user is offered the models of the standard service', () => {
  const [provider, ...others] = getOfferedProviders(createDefaultSettings())
  expect(provider?.id).toBe('orvenna')
  // A lower bound leaves the built-in list free to change.
  expect(provider?.models.length).toBeGreaterThan(5)
  expect(others).toEqual([])
})

test('only that service is offered, while it has models, and no list holds its key', () => {
  // `my-service` has the same model, but the default ids hold neither its id nor "custom".
  const providers = getOfferedProviders(withModels([{ modelId: 'a' }]))
  expect(providers.map(({ id }) => id)).toEqual(['orvenna'])
  // The whole list is searched as text, so a key nested at any depth would show.
  expect(JSON.stringify(providers)).not.toContain('secret')
  expect(getOfferedProviders(withModels([]))).toEqual([])
})

test.each([
  ['of a provider with a key', { openai: { apiKey: 'k' } }, ['openai']],
  [
    'of local servers with a list',
    { ollama: { models: [{ modelId: 'a' }] }, 'lm-studio': { apiHost: 'x' } },
    ['ollama'],
  ],
  ['of AWS with both keys', { bedrock: { accessKey: 'a', secretKey: 'b' } }, ['bedrock']],
  ['of AWS with one key', { bedrock: { accessKey: 'a' } }, []],
  [
    'of a provider that people have signed in to',
    { claude: { activeAuthMode: 'oauth', oauth: { accessToken: 'a' } } },
    ['claude'],
  ],
  ['of one that is not offered', { gemini: { apiKey: 'k' } }, []],
  [
    'of the user, after them those of the program',
    { openai: { apiKey: 'k' }, mine: { models: [{ modelId: 'a' }] } },
    ['mine', 'openai'],
  ],
] as const)('one list of ids offers the models %s', (_, providers, ids) => {
  // Its id is not in `offered`: `isCustom` together with the entry "custom" lets it through.
  const mine = { id: 'mine', name: 'Mine', type: 'openai' as const, isCustom: true as const }
  const offered = ['openai', 'ollama', 'lm-studio', 'bedrock', 'claude', 'custom']
  const settings = { customProviders: [mine], providers: structuredClone(providers) as Settings['providers'] }
  expect(getOfferedProviders(settings, offered).map(({ id }) => id)).toEqual(ids)
  // Nothing is stored here, so `offered` alone decides. Built-in providers come first, in the
  // order of the registry and not of `offered`, and custom ones last, the reverse of the list
  // above.
  expect(listOtherProviders({ customProviders: [mine] }, offered).map(({ id }) => id)).toEqual([
    'openai',
    'claude',
    'ollama',
    'lm-studio',
    'bedrock',
    'mine',
  ])
})

test('a provider that is not offered is listed as long as people have something stored for it', () => {
  // An emptied field and an empty record both count as nothing stored.
  const providers = { openai: { apiKey: 'k' }, gemini: { apiKey: '' }, claude: {} }
  expect(listOtherProviders({ providers }).map(({ id }) => id)).toEqual(['openai'])
})

test('knowledge bases ask those who have a key, also beside a sign-in', () => {
  // The sign-in is blanked before the check, so `claude` has nothing left, while `openai` still
  // passes by its key.
  const signedIn = { activeAuthMode: 'oauth' as const, oauth: { accessToken: 'a' } }
  const providers = { openai: { ...signedIn, apiKey: 'k' }, claude: signedIn, gemini: { apiKey: 'k' } }
  expect(getProvidersWithKey({ providers }).map(({ id }) => id)).toEqual(['openai', 'gemini'])
})

test('favourites keep their order, and those without a model are not shown', () => {
  const providers = getOfferedProviders(withModels([{ modelId: 'a' }, { modelId: 'b' }]))
  // Of four favourites two remain: `gone` has no model, and `my-service` is not among the offered
  // providers.
  const stored = ['b', 'gone', 'a'].map(model => ({ provider: 'orvenna', model }))
  const favorites = resolveFavoriteModels([...stored, { provider: 'my-service', model: 'a' }], providers)
  expect(favorites.map(({ model }) => model.modelId)).toEqual(['b', 'a'])
  // A favourite without a provider falls under `unknown`, which comes first here because it is
  // named first.
  expect([...groupFavoriteModels([{ model: { modelId: 'x' } }, ...favorites]).keys()]).toEqual(['unknown', 'orvenna'])
  expect(groupFavoriteModels(undefined).size).toBe(0)
})
