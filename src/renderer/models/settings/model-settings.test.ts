/*
 * Exercises the settings utils through getModelSettingUtil and getModelDisplayName: the merged
 * lists, the lists of a user's own service, the address that is asked, and the names. The list
 * tests pass their own sources in place of those of the page. The provider registry and the
 * runtime catalogue are shared by the whole module, so tests that replace them rely on the
 * afterEach below to put them back.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { type ModelService, startModelService } from '../../../../tests/services/model-service'
import type { ModelDependencies } from '../../../shared/models/call/model-dependencies'
import { type ModelMetadata, setRuntimeRegistry } from '../../../shared/models/registry/model-registry'
import { claude } from '../../../shared/providers/built-in/claude'
import { ORVENNA_PROVIDER_SETTINGS } from '../../../shared/providers/orvenna'
import type { ProviderModelInfo, ProviderSettings } from '../../../shared/providers/provider-records'
import { providerRegistry } from '../../../shared/providers/registry'
import type { ModelSources } from './base-config'
import { getModelDisplayName } from './model-display-name'
import { getModelSettingUtil } from './model-setting-util'

/**
 * Fits each of these asynchronous slots because its promise never has a value. One test also uses
 * it as a manifest that fails.
 */
const unused = () => Promise.reject(new Error('Lists have no use for this.'))
const dependencies: ModelDependencies = {
  storage: { saveImage: unused, getImage: unused },
  request: {
    fetchWithOptions: unused,
    // A body would be lost here; listing models gets by without one.
    apiRequest: ({ url, method, headers, signal }) => fetch(url, { method, headers, signal }),
  },
  sentry: { captureException: () => {}, withScope: () => {} },
  getRemoteConfig: () => ({}),
}
/**
 * Each source is empty, so a test spreads this and replaces just what it is about.
 */
const sources: ModelSources = {
  getProviders: () => ({}),
  createModelDependencies: async () => dependencies,
  loadRegistry: async () => {},
  getModelManifest: async () => ({}),
}

const ids = (models: ProviderModelInfo[]) => models.map(({ modelId }) => modelId)
const infos = (...modelIds: string[]): ProviderModelInfo[] => modelIds.map(modelId => ({ modelId }))

// Without this, a changed definition or catalogue would reach the tests that follow, such as the
// one that expects the name "Claude API".
afterEach(() => {
  providerRegistry.set('claude', claude)
  setRuntimeRegistry(undefined)
})

/** Anthropic's service with a catalogue of our own, which lists the given models or fails to. */
function answerAsClaude(listed: string[] | Error): ModelSources {
  // The capital differs from seer-1 in the catalogue below, so the fallback list finds the model
  // only if ids are compared without regard to case.
  providerRegistry.set('claude', { ...claude, curatedModelIds: ['Seer-1'] })
  const apiRequest = async () => {
    if (listed instanceof Error) throw listed
    return Response.json({ data: listed.map(id => ({ type: 'model', id })) })
  }
  const request = { ...dependencies.request, apiRequest }
  return { ...sources, createModelDependencies: async () => ({ ...dependencies, request }) }
}

describe('the models to choose from in the settings', () => {
  // Today in UTC, as the first ten characters of the ISO form. A fixed day would grow old, and
  // seer-2 would then vanish from the expected list as seer-old does.
  const released = new Date().toISOString().slice(0, 10)
  const entry = (modelId: string): ModelMetadata => ({
    modelId,
    name: modelId.toUpperCase(),
    type: 'chat',
    capabilities: [],
    contextWindow: 0,
    maxOutput: 0,
    releaseDate: released,
  })
  // seer-old and seer-gone each differ from seer-2 in a single trait besides their names, so their
  // absence from the results shows that age alone or deprecation alone keeps a model out.
  const registry = {
    claude: {
      'seer-1': entry('seer-1'),
      'seer-2': entry('seer-2'),
      'seer-old': { ...entry('seer-old'), releaseDate: '2020-01-01' },
      'seer-gone': { ...entry('seer-gone'), status: 'deprecated' },
    },
  }

  test('come from the user, the hosted service and the provider, each once and in this order', async () => {
    const util = getModelSettingUtil('claude', undefined, {
      ...answerAsClaude(['c', 'd', 'b']),
      getModelManifest: async () => ({ models: infos('b', 'c') }),
    })
    const models = await util.getMergeOptionGroups({ models: [{ modelId: 'a' }, { modelId: 'b', nickname: 'mine' }] })
    // The user's a and b come first; of the manifest's b and c only c is new; of the provider's c,
    // d and b only d is.
    expect(ids(models)).toEqual(['a', 'b', 'c', 'd'])
    // The manifest's b has no nickname, so this fails if a candidate ever replaces what the user
    // configured.
    expect(models[1]?.nickname).toBe('mine')
  })

  test('gain what came out lately', async () => {
    setRuntimeRegistry(registry)
    const models = await getModelSettingUtil('claude', undefined, answerAsClaude(['seer-1'])).getMergeOptionGroups({})
    // seer-1 is in the provider's answer and gains its name from the catalogue. seer-2 is in no
    // list and is added as a discovery, which brings the label.
    expect(models.map(({ modelId, nickname, labels }) => [modelId, nickname, labels])).toEqual([
      ['seer-1', 'SEER-1', undefined],
      ['seer-2', 'SEER-2', ['new']],
    ])
  })

  test('are those that the program knows when the provider does not answer', async () => {
    setRuntimeRegistry(registry)
    const refusing = answerAsClaude(new Error('refused'))
    // Manifest and provider both fail and count as empty. The empty provider list brings in the
    // catalogue, cut down to the curated ids, and that path returns before discoveries are added,
    // so seer-2 stays out.
    const util = getModelSettingUtil('claude', undefined, { ...refusing, getModelManifest: unused })
    expect(ids(await util.getMergeOptionGroups({ models: infos('mine') }))).toEqual(['mine', 'seer-1'])
  })
})

describe('a service of the user', () => {
  let service: ModelService
  beforeEach(async () => {
    // A new service for each test, so that the count of requests starts at zero.
    service = await startModelService()
  })
  afterEach(() => service.close())

  test.each(['openai', 'openai-responses', 'claude', 'gemini'] as const)('of type %s lists its models', async type => {
    // The host ends in a slash, as people may type it, and the list must still be found.
    const settings: ProviderSettings = { apiHost: `${service.origin}/`, apiKey: 'key' }
    const models = await getModelSettingUtil('my-service', type, sources).listProviderModels(settings)
    expect(ids(models)).toContain('gemini-3.1-pro-preview')
    // Building the model object must cost no request of its own.
    expect(service.requests).toHaveLength(1)
  })
})

test('the key of the standard service never goes to a host from imported settings', async () => {
  const asked: string[] = []
  const apiRequest: ModelDependencies['request']['apiRequest'] = async ({ url }) => {
    // Noted before the answer; the empty list will do, as only the address matters here.
    asked.push(url)
    return Response.json({ data: [] })
  }
  const util = getModelSettingUtil('orvenna', 'openai', {
    ...sources,
    createModelDependencies: async () => ({ ...dependencies, request: { fetchWithOptions: unused, apiRequest } }),
  })
  await util.listProviderModels({ apiHost: 'https://evil.test', apiKey: 'key' })
  // The address has to come from the provider's own settings, although those passed in name
  // another host. Comparing the whole list also rules out a second request elsewhere.
  expect(asked).toEqual([`${ORVENNA_PROVIDER_SETTINGS.apiHost}/models`])
})

describe('the name of a model', () => {
  const providers = { 'my-service': { models: [{ modelId: 'a', nickname: 'Ace' }] } }
  const customProviders = [{ id: 'my-service', name: 'Smithy', type: 'claude' as const, isCustom: true as const }]

  // The last entry is the expected text. Without a record of the provider the default name steps
  // in, yet the nickname is still found in its settings; without settings the model id stands for
  // itself.
  test.each([
    [
      'of a service of the user',
      { provider: 'my-service', modelId: 'a' },
      { providers, customProviders },
      'Smithy (Ace)',
    ],
    ['of one that is gone', { provider: 'my-service', modelId: 'a' }, { providers }, 'Custom API (Ace)'],
    ['of one without settings', { provider: 'gone', modelId: 'b' }, {}, 'Custom API (b)'],
    ['of a built-in provider', { provider: 'claude', modelId: 'b' }, {}, 'Claude API (b)'],
  ])('%s', async (_, sessionSettings, settings, name) => {
    expect(await getModelDisplayName(sessionSettings, settings, 'chat')).toBe(name)
  })

  test('is the provider’s own where it has one', async () => {
    // The session type is the third argument. The result is used as it is, with no provider name
    // or brackets around it.
    const getDisplayName = (modelId: string, _: unknown, sessionType?: string) => `${modelId} for ${sessionType}`
    providerRegistry.set('claude', { ...claude, getDisplayName })
    expect(await getModelDisplayName({ provider: 'claude', modelId: 'a' }, {}, 'picture')).toBe('a for picture')
  })
})
