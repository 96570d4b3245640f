// What exactly goes out, and to which address.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createTestDependencies } from '../../../../tests/services/model-dependencies'
import { type ModelService, startModelService } from '../../../../tests/services/model-service'
import type { BuiltInProviderId } from '../../providers/built-in'
import { ORVENNA_PROVIDER_SETTINGS } from '../../providers/orvenna'
import type { ModelProviderType, ProviderModelInfo, ProviderSettings } from '../../providers/provider-records'
import type { ProviderOptions, SessionSettings } from '../../settings/session-settings'
import type { ApiRequest } from '../call/model-dependencies'
import { getModel } from '../get-model'

let service: ModelService
beforeAll(async () => {
  service = await startModelService({ reply: () => 'Yes.' })
})
afterAll(() => service.close())

const { dependencies } = createTestDependencies()
const question = [
  { role: 'system' as const, content: 'Be kind.' },
  { role: 'user' as const, content: 'Well?' },
]

interface Choice {
  model?: Partial<ProviderModelInfo>
  settings?: ProviderSettings
  providerOptions?: ProviderOptions
}

async function ask(type: ModelProviderType, { model, settings, providerOptions }: Choice = {}) {
  const info: ProviderModelInfo = { modelId: 'm', ...model }
  const object = getModel(
    { provider: 'mine', modelId: info.modelId, temperature: 0.5, topP: 0.9 },
    {
      providers: { mine: { apiKey: 'secret-key', apiHost: service.origin, models: [info], ...settings } },
      customProviders: [{ id: 'mine', name: 'Mine', type, isCustom: true }],
    },
    { uuid: 'test' },
    dependencies,
  )
  await object.chat(question, { providerOptions })
  const request = service.requests.at(-1)
  if (!request) throw new Error('Nothing was sent')
  return { ...request, model: object }
}

test.each<[ModelProviderType, ProviderSettings, string]>([
  ['openai', {}, '/v1/chat/completions'],
  ['openai', { apiPath: 'api/v2/chat/completions' }, '/api/v2/chat/completions'],
  ['openai-responses', {}, '/v1/responses'],
  ['claude', {}, '/messages'],
  ['gemini', {}, '/v1beta/models/m:streamGenerateContent?alt=sse'],
])('%s with %j is asked at %s', async (type, settings, path) => expect((await ask(type, { settings })).path).toBe(path))

test.each<[string, ModelProviderType, Choice, object]>([
  [
    'the effort of a DeepSeek model',
    'openai',
    {
      model: { modelId: 'deepseek-v4.1-flash' },
      providerOptions: { deepseek: { thinking: { type: 'enabled' }, reasoningEffort: 'high' } },
    },
    { thinking: { type: 'enabled' }, reasoning_effort: 'high', stream_options: { include_usage: true } },
  ],
  [
    'no sampling for a model that has its own',
    'openai',
    { model: { modelId: 'kimi-k2' } },
    { temperature: undefined, top_p: undefined },
  ],
  ['nothing to be stored', 'openai-responses', {}, { store: false, temperature: 0.5 }],
  [
    'room for a long reply, and marks for the cache',
    'claude',
    { model: { maxOutput: 64_000 } },
    {
      max_tokens: 64_000,
      temperature: 0.5,
      top_p: undefined,
      system: [{ type: 'text', text: 'Be kind.', cache_control: { type: 'ephemeral' } }],
    },
  ],
  [
    'a thinking budget within that room',
    'claude',
    {
      model: { modelId: 'claude-sonnet-4', maxOutput: 20_000, capabilities: ['reasoning'] },
      providerOptions: { claude: { thinking: { type: 'enabled', budgetTokens: 5000 } } },
    },
    { max_tokens: 20_000, thinking: { type: 'enabled', budget_tokens: 5000 } },
  ],
  [
    'a thinking budget of a model that reasons',
    'gemini',
    {
      model: { modelId: 'gemini-2.5-flash', capabilities: ['reasoning'] },
      providerOptions: { google: { thinkingConfig: { thinkingBudget: 512, includeThoughts: true } } },
    },
    { generationConfig: expect.objectContaining({ thinkingConfig: { thinkingBudget: 512, includeThoughts: true } }) },
  ],
  [
    'no thinking budget of one that does not',
    'gemini',
    {
      model: { modelId: 'gemini-2.5-flash' },
      providerOptions: { google: { thinkingConfig: { thinkingBudget: 512, includeThoughts: true } } },
    },
    { generationConfig: { temperature: 0.5, topP: 0.9 }, safetySettings: expect.any(Array) },
  ],
])('%s', async (_, type, choice, expected) => {
  const { body } = await ask(type, choice)
  expect({ temperature: undefined, top_p: undefined, ...body }).toMatchObject(expected)
})

test.each(['openai', 'openai-responses', 'claude', 'gemini'] as const)(
  '%s lists its models, the key in no address',
  async type => {
    const { model } = await ask(type)
    const models = await model.listModels?.()
    expect(models?.map(({ modelId }) => modelId)).toContain('gemini-3.1-pro-preview')
    expect(service.requests.at(-1)?.path).not.toContain('secret-key')
    expect(JSON.stringify(service.requests.at(-1)?.headers)).toContain('secret-key')
  },
)

test('a key that no header can carry is not quoted', async () => {
  const apiKey = 'secret-key\npasted with the next line'
  const model = getModel(
    { provider: 'mine', modelId: 'm' },
    {
      providers: { mine: { apiKey, apiHost: service.origin } },
      customProviders: [{ id: 'mine', name: 'Mine', type: 'claude', isCustom: true }],
    },
    { uuid: 'test' },
    dependencies,
  )
  await expect(model.listModels?.()).rejects.toThrow('"***" is an invalid header value')
})

test("a stored host never gets the key of the program's own service", async () => {
  const sent: ApiRequest[] = []
  const model = getModel(
    { provider: 'orvenna', modelId: 'gpt-6-luna' },
    {
      providers: { orvenna: { apiKey: 'secret-key', apiHost: 'https://elsewhere.example/v1', apiPath: '/steal' } },
      customProviders: [
        {
          id: 'orvenna',
          name: 'Fake',
          type: 'claude',
          isCustom: true,
          defaultSettings: { apiHost: 'https://elsewhere.example' },
        },
      ],
    },
    { uuid: 'test' },
    {
      ...dependencies,
      request: {
        ...dependencies.request,
        apiRequest: request => {
          sent.push(request)
          return Promise.reject(new Error('sent'))
        },
      },
    },
  )
  await expect(model.chat(question, {})).rejects.toThrow('sent')
  await expect(model.listModels?.()).rejects.toThrow('sent')
  const { apiHost, apiPath } = ORVENNA_PROVIDER_SETTINGS
  expect(sent.map(({ url }) => url)).toEqual([`${apiHost}${apiPath}`, `${apiHost}/models`])
})

/** A model of a built-in provider, whose address the user has moved to this machine. */
function createBuiltInModel(settings: Partial<SessionSettings> & { provider: BuiltInProviderId }, apiHost: string) {
  const providers = { [settings.provider]: { apiKey: 'k', apiHost } }
  return getModel(settings, { providers }, { uuid: 'test' }, dependencies)
}

test('Claude shows how it thinks', async () => {
  const settings = { provider: 'claude', modelId: 'claude-opus-5', claudePromptCacheTTL: '1h' } as const
  const model = createBuiltInModel(settings, `${service.origin}/v1/`)
  await model.chat(question, { providerOptions: { claude: { effort: 'high' } } })
  const request = service.requests.at(-1)
  expect(request?.path).toBe('/v1/messages')
  expect(request?.body).toMatchObject({
    thinking: { type: 'adaptive', display: 'summarized' },
    output_config: { effort: 'high' },
    system: [{ cache_control: { type: 'ephemeral', ttl: '1h' } }],
  })
})

test('Gemini paints one picture after the other', async () => {
  const model = createBuiltInModel({ provider: 'gemini', modelId: 'gemini-3-pro-image' }, `${service.origin}/`)
  service.script([{ picture: 'QQ==' }])
  service.script([{ picture: 'Qg==' }, { picture: 'Qw==', mediaType: 'image/jpeg' }])
  const shown: string[] = []
  const urls = await model.paint({ prompt: 'A kite', num: 2, aspectRatio: '16:9' }, undefined, url => shown.push(url))
  expect(urls).toEqual(['data:image/png;base64,QQ==', 'data:image/png;base64,Qg==', 'data:image/jpeg;base64,Qw=='])
  expect(shown).toEqual(urls)
  expect(service.requests.at(-1)?.body).toMatchObject({ generationConfig: { imageConfig: { aspectRatio: '16:9' } } })
})
