/*
 * Checks how flat older settings turn into provider records, and how two migration steps follow
 * each other over a store in memory. The first tests call migrateLegacyProviderSettings directly
 * and look at the providers and customProviders it returns. The last one puts settings, a list and
 * one chat into a Map and runs migrate_9_to_10 and migrate_10_to_11 on it, reading the results
 * back from the same Map.
 */
import { expect, test } from 'vitest'
import { migrateLegacyProviderSettings } from './legacy-provider-settings'
import type { MigrationData } from './steps/migration-step'
import { migrate_9_to_10, migrate_10_to_11 } from './steps/settings'

test.each<[string, Record<string, unknown>, object]>([
  ['a key', { groqAPIKey: 'k' }, { groq: { apiKey: 'k' } }],
  ['an address alone', { ollamaHost: 'http://a' }, { ollama: { apiHost: 'http://a' } }],
  ['empty fields', { openaiKey: '', claudeApiHost: '' }, {}],
  [
    'Azure',
    { azureApikey: 'k', azureEndpoint: 'http://a', azureApiVersion: '1', azureDeploymentNameOptions: ['a', 'b', 'a'] },
    { azure: { apiKey: 'k', endpoint: 'http://a', apiVersion: '1', models: [{ modelId: 'a' }, { modelId: 'b' }] } },
  ],
  ['a list of providers that can not be read', { customProviders: [null], xAIKey: 'k' }, { xAI: { apiKey: 'k' } }],
])('%s: providers get records of their own', (_, settings, providers) => {
  // toEqual passes over properties that are undefined, so a row states only the values that must
  // be there. The Azure row shows that a repeated name gives one model: a, b, a becomes a and b.
  expect(migrateLegacyProviderSettings(settings).providers).toEqual(providers)
})

test("people's own models stand behind those that come with the provider, each once", () => {
  const own = { openaiCustomModel: 'mine', openaiCustomModelOptions: ['mine', 'gpt-4o', 'other'] }
  const ids = migrateLegacyProviderSettings(own).providers.openai?.models?.map(({ modelId }) => modelId) ?? []
  expect(ids.slice(-2)).toEqual(['mine', 'other'])
  expect(ids.filter(id => id === 'gpt-4o')).toHaveLength(1)
})

test("people's own providers keep their models and get an id", () => {
  const old = { name: 'Mine', key: 'k', host: 'http://a', path: '/v1', model: 'm1', modelOptions: ['m1', 'm2'] }
  const { providers, customProviders } = migrateLegacyProviderSettings({ customProviders: [old] })
  // The id is random, so it is taken from the result and then used in what is expected. The
  // defaults let an empty list fail at the pattern below instead of throwing here.
  const [{ id = '' } = {}] = customProviders
  expect(id).toMatch(/^custom-provider-[\da-f-]{36}$/)
  expect(customProviders).toEqual([{ id, name: 'Mine', isCustom: true, type: 'openai' }])
  const models = [{ modelId: 'm1' }, { modelId: 'm2' }]
  expect(providers).toEqual({ [id]: { apiKey: 'k', apiHost: 'http://a', apiPath: '/v1', models } })
})

/**
 * claude is not among the providers that the step accepts for pictures, so the common aiProvider
 * gives way to this one.
 */
const PICTURES = { provider: 'parlane-ai', modelId: 'DALL-E-3', imageGenerateNum: 1, dalleStyle: 'vivid' }
/**
 * Each provider has a model field of its own: claude leads to claudeModel and so to opus, while a
 * chat that chose openai gets gpt-4o from model.
 */
const common = { aiProvider: 'claude', model: 'gpt-4o', claudeModel: 'opus', temperature: 0.7, fontSize: 16 }

test.each<[string, object, object]>([
  ['a chat without choices', { type: 'chat' }, { provider: 'claude', modelId: 'opus', temperature: 0.7 }],
  [
    'a chat with its own',
    { type: 'chat', settings: { aiProvider: 'openai', temperature: 0 } },
    { provider: 'openai', modelId: 'gpt-4o', temperature: 0 },
  ],
  ['a chat for pictures', { type: 'picture', settings: { imageGenerateNum: 1 } }, PICTURES],
  ['one without a type', {}, { ...PICTURES, imageGenerateNum: 3 }],
])('%s names its provider and model', async (_, session, settings) => {
  const data = new Map<string, unknown>([
    ['settings', common],
    ['chat-sessions-list', [{ id: 'a', name: 'A' }]],
    ['session:a', { id: 'a', ...session }],
  ])
  const store = (entries: object) => {
    for (const [key, value] of Object.entries(entries)) data.set(key, value)
  }
  const access: MigrationData = {
    getData: async (key, initial) => (data.get(key) as typeof initial | undefined) ?? initial,
    setData: async (key, value) => store({ [key]: value }),
    setAll: async entries => store(entries),
    addChats: async () => {},
    addToChatList: async () => {},
    addImages: async () => {},
  }
  // The array is filled in order, so the second step starts only when the first has stored its
  // results.
  expect([await migrate_9_to_10(access), await migrate_10_to_11(access)]).toEqual([true, false])
  // The chat's old settings are replaced and not merged: an aiProvider left over would fail here.
  expect(data.get('session:a')).toEqual({ id: 'a', ...session, settings })
  expect(data.get('settings')).toMatchObject({ fontSize: 14 })
})
