// What exactly goes out, and to which address.
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { drawPicture } from '../../../../tests/services/draw-picture'
import { createTestDependencies, createWatchedDependencies } from '../../../../tests/services/model-dependencies'
import { type ModelService, startModelService } from '../../../../tests/services/model-service'
import type { Step } from '../../../../tests/services/replies'
import type { AskedFor } from '../../../../tests/services/wire-formats/wire-format'
import { addresses } from '../../addresses'
import { ApiError } from '../../errors/errors'
import type { BuiltInProviderId } from '../../providers/built-in'
import { ORVENNA_PROVIDER_SETTINGS } from '../../providers/orvenna'
import type { ModelProviderType, ProviderModelInfo, ProviderSettings } from '../../providers/provider-records'
import type { ProviderOptions, SessionSettings } from '../../settings/session-settings'
import type { ApiRequest } from '../call/model-dependencies'
import { getModel } from '../get-model'
import { getReasoningProviderOptions } from '../reasoning/levels'
import { MODEL_CREATORS } from './create-model'

/**
 * All tests share this one service, and its list of requests grows from test to test. A test
 * therefore looks at the last entries right after its own call, or empties the list first when it
 * has to count.
 */
let service: ModelService
// The plain reply is for tests that script nothing because only the request matters to them.
beforeAll(async () => {
  service = await startModelService({ reply: () => 'Yes.' })
})
afterAll(() => service.close())

/**
 * Tests that need the true address of a provider make their own dependencies under the same name,
 * which hide these.
 */
const { dependencies } = createTestDependencies()
/**
 * The system message is part of the question because the formats carry it differently: Claude gets
 * it in a field of its own, the gateway as the first message. The const types keep each role a
 * literal, not just a string.
 */
const question = [
  { role: 'system' as const, content: 'Be kind.' },
  { role: 'user' as const, content: 'Well?' },
]

/**
 * What a row of the tables may vary: fields of the model's record, settings of its provider, and
 * the options that go with the call.
 */
interface Choice {
  model?: Partial<ProviderModelInfo>
  settings?: ProviderSettings
  providerOptions?: ProviderOptions
}

/**
 * Sends one chat through a custom provider whose type picks the wire format, and returns what the
 * service received together with the model, so that a test can go on with it. A row's values are
 * spread last: its modelId replaces 'm', and its settings can replace or add to the host and key
 * given here.
 */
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
  // The chat has ended by now, so the last entry is its request. The check is there because at(-1)
  // gives undefined for an empty list, and spreading that would return an object without path or
  // body.
  const request = service.requests.at(-1)
  if (!request) throw new Error('Nothing was sent')
  return { ...request, model: object }
}

// The host has no path here, so these rows show what each type adds by itself: OpenAI's two put
// /v1 in front, Gemini /v1beta, Claude nothing. A path from the settings replaces the default
// together with its /v1, and gets the leading slash that it lacks: api/v2/chat/completions becomes
// /api/v2/chat/completions.
test.each<[ModelProviderType, ProviderSettings, string]>([
  ['openai', {}, '/v1/chat/completions'],
  ['openai', { apiPath: 'api/v2/chat/completions' }, '/api/v2/chat/completions'],
  ['openai-responses', {}, '/v1/responses'],
  ['claude', {}, '/messages'],
  ['gemini', {}, '/v1beta/models/m:streamGenerateContent?alt=sse'],
])('%s with %j is asked at %s', async (type, settings, path) => expect((await ask(type, { settings })).path).toBe(path))

// Each row holds a title, the type, what to vary and the part of the body that matters. As ask()
// always sets temperature 0.5 and topP 0.9, an undefined in the last column means that the value
// was held back: both for kimi-k2, but only top_p for Claude, which still gets the temperature. In
// the row with the budget, 5000 tokens of thinking lie within max_tokens, which stays at the
// model's 20,000 and is not raised.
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
  // toMatchObject wants a key to exist even where undefined is expected, so the two are put in
  // beforehand. The body is spread after them: a value that was sent after all replaces the
  // undefined and fails the row.
  expect({ temperature: undefined, top_p: undefined, ...body }).toMatchObject(expected)
})

// Addresses end up in logs and histories more easily than headers do, and Gemini's service would
// take a key in the query too. So the key has to be found among the headers and must not be found
// in the path.
test.each(['openai', 'openai-responses', 'claude', 'gemini'] as const)(
  '%s lists its models, the key in no address',
  async type => {
    // This sends a chat first, just to get a model. Listing then adds a request of its own, which
    // is why the last entry below belongs to the list.
    const { model } = await ask(type)
    const models = await model.listModels?.()
    expect(models?.map(({ modelId }) => modelId)).toContain('gemini-3.1-pro-preview')
    expect(service.requests.at(-1)?.path).not.toContain('secret-key')
    expect(JSON.stringify(service.requests.at(-1)?.headers)).toContain('secret-key')
  },
)

test('a key that no header can carry is not quoted', async () => {
  // The line break stands in the middle on purpose. At either end fetch would strip it from the
  // header's value, and the key would go through without an error.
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
  // The expected text includes both quotation marks, so the whole key must be masked, with its
  // second line. If only the first line were replaced, the rest would stand before the closing
  // quote and the texts would differ.
  await expect(model.listModels?.()).rejects.toThrow('"***" is an invalid header value')
})

// The other host is named in two places, the stored settings of the provider and a custom provider
// that uses the same id with another type. Neither may count: host, path and format have to come
// from the program's own settings.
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
        // Notes the request and then refuses it, so that the real service is not asked. Noting
        // comes first, or the address would be lost with the error.
        apiRequest: request => {
          sent.push(request)
          return Promise.reject(new Error('sent'))
        },
      },
    },
  )
  // The chat goes before the list because the addresses are compared in order. Each call may leave
  // exactly one entry, so a second try would show up here as well.
  await expect(model.chat(question, {})).rejects.toThrow('sent')
  await expect(model.listModels?.()).rejects.toThrow('sent')
  const { apiHost, apiPath } = ORVENNA_PROVIDER_SETTINGS
  expect(sent.map(({ url }) => url)).toEqual([`${apiHost}${apiPath}`, `${apiHost}/models`])
})

/** A model of a built-in provider, whose address the user has moved to this machine. */
function createBuiltInModel(settings: Partial<SessionSettings> & { provider: BuiltInProviderId }, apiHost: string) {
  // The settings are filed under the provider's own id and no custom provider is given, so the
  // built-in one is used. The host may come with or without a path or a closing slash, as the
  // callers below do it.
  const providers = { [settings.provider]: { apiKey: 'k', apiHost } }
  return getModel(settings, { providers }, { uuid: 'test' }, dependencies)
}

// Each format returns thoughts in its own shape. Moonshot and MiniMax take the plain text beside
// the message. OpenAI's Responses take an encrypted item, needed since nothing is stored there
// (store is false). Claude and Gemini take a signature, which must come back unchanged.
test.each<[BuiltInProviderId, string, object]>([
  ['moonshot', 'kimi-k3', { reasoning_content: 'Look first.' }],
  ['minimax', 'MiniMax-M3', { reasoning_content: 'Look first.' }],
  ['openai-responses', 'gpt-5.4', { type: 'reasoning', encrypted_content: 'sealed-by-the-stand-in' }],
  ['claude', 'claude-sonnet-4-5', { type: 'thinking', thinking: 'Look first.', signature: 'signed-by-the-stand-in' }],
  ['gemini', 'gemini-3.7-flash', { thoughtSignature: 'signed-by-the-stand-in' }],
])(
  '%s: a model that thinks and calls tools gets its thoughts back with the result',
  async (provider, modelId, thought) => {
    const model = createBuiltInModel({ provider, modelId }, `${service.origin}/v1`)
    // One reply holds both the thought and the call of the tool. Once the tool has run, the chat
    // asks again by itself, and that second request, the last one, is where the thought must turn
    // up.
    service.script([{ reasoning: 'Look first.' }, { toolCall: 'look', input: {} }])
    await model.chat(question, { tools: { look: { inputSchema: z.object({}), execute: async () => 'a kite' } } })
    const { messages, input, contents } = service.requests.at(-1)?.body ?? {}
    // The conversation is under messages, input or contents, depending on the format. The thought
    // may be a field of an entry, the entry itself, or a block within its content (Claude) or
    // parts (Gemini), so all these levels go into one flat list to be searched.
    const sent = [messages, input, contents]
      .flat()
      .flatMap((entry: any) => [entry, entry?.content, entry?.parts].flat())
    expect(sent).toContainEqual(expect.objectContaining(thought))
  },
)

// The counterpart to the deepseek row of REQUESTS, where the same model thinks and both sampling
// values are held back. With thinking disabled the temperature of 0.5 has to arrive.
test('DeepSeek takes sampling values when its thinking is off', async () => {
  // No apiHost is set, so the model asks at its provider's own address. These dependencies bring
  // the request to the service nevertheless, where its body can be read.
  const { dependencies } = createWatchedDependencies(service.origin)
  const choice = { provider: 'deepseek', modelId: 'deepseek-v4-pro', temperature: 0.5 }
  const model = getModel(choice, { providers: { deepseek: { apiKey: 'k' } } }, { uuid: 'test' }, dependencies)
  await model.chat(question, { providerOptions: { deepseek: { thinking: { type: 'disabled' } } } })
  expect(service.requests.at(-1)?.body).toMatchObject({ temperature: 0.5, thinking: { type: 'disabled' } })
})

test('a provider without a list of its models offers those that the user has, others say why there is none', async () => {
  // Both providers get the same refusal and have the same stored model, so the different outcome
  // depends on the provider alone: minimax answers with the stored model, groq passes the error
  // on.
  const refusing = { ...dependencies.request, apiRequest: () => Promise.reject(new ApiError('No such page', '', 404)) }
  const list = (provider: BuiltInProviderId) => {
    const providers = { [provider]: { apiKey: 'k', models: [{ modelId: 'mine' }] } }
    const model = getModel({ provider }, { providers }, { uuid: 'test' }, { ...dependencies, request: refusing })
    return model.listModels?.()
  }
  // Keeps one warning out of the output of the tests. After that the spy calls the real
  // console.warn again, so further warnings stay visible.
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
  expect(await list('minimax')).toEqual([{ modelId: 'mine' }])
  await expect(list('groq')).rejects.toThrow('No such page')
})

// The settings are empty, so there is no key to send. With one, the qwen-portal row of REQUESTS
// shows that a request does go out.
test('Qwen Portal says that it has no keys', async () => {
  const model = getModel({ provider: 'qwen-portal', modelId: 'coder-model' }, {}, { uuid: 'test' }, dependencies)
  await expect(model.chat(question, {})).rejects.toThrow('People sign in to Qwen Portal')
})

test('a model of Ollama can do what its name promises, and no more', () => {
  const create = (modelId: string) => createBuiltInModel({ provider: 'ollama', modelId }, service.origin)
  const [seeing, blind, unknown] = ['qwen3:8b', 'llama3.1', 'Llava'].map(create)
  // Each pair is vision, then use of tools. The settings have no record of these models, so the id
  // is all there is to go by, and an id that is not recognized, such as Llava, gets neither.
  expect([seeing, blind, unknown].map(model => [model?.isSupportVision(), model?.isSupportToolUse('agent')])).toEqual([
    [true, true],
    [false, true],
    [false, false],
  ])
})

// Only an effort is asked for, yet the body must also switch thinking on and ask for a summary, or
// there would be nothing to show. The cache mark carries the chosen lifetime of 1h; without that
// setting, as in the claude row further up, it has just its type.
test('Claude shows how it thinks', async () => {
  const settings = { provider: 'claude', modelId: 'claude-opus-5', claudePromptCacheTTL: '1h' } as const
  const model = createBuiltInModel(settings, `${service.origin}/v1/`)
  await model.chat(question, { providerOptions: { claude: { effort: 'high' } } })
  const request = service.requests.at(-1)
  // The host ends in /v1/ and the closing slash must not be doubled.
  expect(request?.path).toBe('/v1/messages')
  expect(request?.body).toMatchObject({
    thinking: { type: 'adaptive', display: 'summarized' },
    output_config: { effort: 'high' },
    system: [{ cache_control: { type: 'ephemeral', ttl: '1h' } }],
  })
})

const PHOTO = `data:image/png;base64,${drawPicture('a photo', 4)}`

test('Gemini paints one picture after the other, and sees what it has to go by', async () => {
  const model = createBuiltInModel({ provider: 'gemini', modelId: 'gemini-3-pro-image' }, `${service.origin}/`)
  // A request brings one reply, but a reply may hold several pictures. For num 2 there are two
  // requests: the first gives QQ==, the second Qg== and Qw==, so three addresses come back, in the
  // order of arrival. The media type is taken from each picture, hence the one JPEG.
  service.script([{ picture: 'QQ==' }])
  service.script([{ picture: 'Qg==' }, { picture: 'Qw==', mediaType: 'image/jpeg' }])
  const shown: string[] = []
  const wish = { prompt: 'A kite', images: [{ imageUrl: PHOTO }], num: 2, aspectRatio: '16:9' }
  // The callback gets each picture as it comes, the promise all of them at the end. Both must
  // agree in content and order.
  const urls = await model.paint(wish, undefined, url => shown.push(url))
  expect(urls).toEqual(['data:image/png;base64,QQ==', 'data:image/png;base64,Qg==', 'data:image/jpeg;base64,Qw=='])
  expect(shown).toEqual(urls)
  // This is the second request. It has to repeat the prompt, the photo and the ratio, since it
  // knows nothing of the first.
  expect(service.requests.at(-1)).toMatchObject({
    body: { generationConfig: { imageConfig: { aspectRatio: '16:9' } } },
    asked: { messages: [{ text: 'A kite', pictures: 1 }] },
  })
})

// Sizes depend on the model: 3:2 is exactly 1536x1024 for gpt-image-2, while dall-e-3 gets its own
// wide format, 1792x1024, which is 1.75 to 1. For auto no size is sent and the service decides.
test.each([
  ['gpt-image-2', '3:2', '1536x1024'],
  ['gpt-image-2', '2:3', '1024x1536'],
  ['gpt-image-2', '1:1', '1024x1024'],
  ['gpt-image-2', 'auto', undefined],
  ['dall-e-3', '3:2', '1792x1024'],
])('OpenAI’s %s gets %s as %s, and a photo as a file', async (modelId, aspectRatio, size) => {
  const model = createBuiltInModel({ provider: 'openai', modelId }, service.origin)
  await model.paint({ prompt: 'A kite', num: 1, aspectRatio })
  await model.paint({ prompt: 'A kite', num: 1, aspectRatio, images: [{ imageUrl: PHOTO }] })
  // The two last requests are those of this row, first the one without a photo, then the one with
  // it. A photo changes the address from generations to edits, while the size stays the same. The
  // photo was a data URL and arrives as a file that keeps its type.
  const [plain, { path, body } = {}] = service.requests.slice(-2)
  expect([plain?.path, plain?.body.size]).toEqual(['/v1/images/generations', size])
  expect([path, body?.size, body?.image]).toEqual([
    '/v1/images/edits',
    size,
    [expect.objectContaining({ type: 'image/png' })],
  ])
})

// Four pictures mean four requests to dall-e-3, one after the other. The first succeeds, the
// second gets a 400, and the third and fourth must not be sent: one picture shown, two requests
// counted.
test('of several requests for pictures one fails: those before it are there, and none follows it', async () => {
  const model = createBuiltInModel({ provider: 'openai', modelId: 'dall-e-3' }, service.origin)
  // Ties the scripted replies to requests for pictures, so that no other kind of request can use
  // them up.
  const isPainted = ({ paints }: AskedFor) => !!paints
  service.script([{ picture: 'QQ==' }], isPainted)
  service.script({ status: 400 }, isPainted)
  const shown: string[] = []
  // Emptied in place, because the array belongs to the service, which goes on adding to it.
  // Without this the count below would include the requests of earlier tests.
  service.requests.length = 0
  // The promise is rejected although one picture is finished, so the callback is the only way by
  // which the caller gets it.
  await expect(model.paint({ prompt: 'A kite', num: 4 }, undefined, url => shown.push(url))).rejects.toThrow(
    'Error from OpenAI',
  )
  expect(shown).toHaveLength(1)
  expect(service.requests).toHaveLength(2)
})

// Every built-in provider at its own address, with what sets its requests apart. Who can choose how much a model thinks has
// chosen much.
const BEARER = { authorization: 'Bearer secret-key' }
/**
 * The same numbers as in the settings of the test that runs these rows. A row with this constant
 * says that all three go out unchanged, under these names.
 */
const SAMPLED = { temperature: 0.5, top_p: 0.9, max_tokens: 100 }
/**
 * Undefined stands for a value that is set but must not be sent.
 */
const WITHOUT_SAMPLING = { temperature: undefined, top_p: undefined }
/**
 * Made from the session id ' a chat/7 ' that the test passes: the outer spaces are gone, and the
 * inner space and the slash have become hyphens. The header in HOSTED has the same id merely
 * trimmed.
 */
const SESSION = { 'x-opencode-session': 'a-chat-7' }
const GATEWAY = `${addresses.apiOrigin}/gateway`
const HOSTED = { 'parlane-session-id': 'a chat/7', 'parlane-agent-mode': 'false' }

/**
 * Headers and body are compared in part, so a row names just what is special about its provider.
 * One provider may need several rows, as the model decides the format: opencode-zen uses
 * Responses, Claude's messages or Gemini's address depending on the id. In Bedrock's addresses the
 * colon of an id is escaped as %3A, because the id is a single segment of the path.
 */
const REQUESTS: [provider: BuiltInProviderId, modelId: string, url: string, headers: object, body: object][] = [
  [
    'parlane-ai',
    'qwen3.8-flash',
    `${GATEWAY}/openai/v1/chat/completions`,
    { ...BEARER, ...HOSTED },
    { ...SAMPLED, stream: true },
  ],
  [
    'parlane-ai',
    'deepseek-v4.1-flash',
    `${GATEWAY}/openai/v1/chat/completions`,
    { ...BEARER, ...HOSTED },
    { ...WITHOUT_SAMPLING, max_tokens: 100, thinking: { type: 'enabled' }, reasoning_effort: 'max' },
  ],
  [
    'parlane-ai',
    'claude-opus-5',
    `${GATEWAY}/anthropic/v1/messages`,
    { 'x-api-key': 'secret-key', ...HOSTED },
    { max_tokens: 100, output_config: { effort: 'high' } },
  ],
  [
    'parlane-ai',
    'Gemini-3.1-pro',
    `${GATEWAY}/google-ai-studio/v1beta/models/Gemini-3.1-pro:streamGenerateContent?alt=sse`,
    { 'x-goog-api-key': 'secret-key', ...BEARER, ...HOSTED },
    { generationConfig: { temperature: 0.5, topP: 0.9, maxOutputTokens: 100 } },
  ],
  [
    'openai',
    'gpt-5.6-sol',
    'https://api.openai.com/v1/chat/completions',
    BEARER,
    { max_completion_tokens: 100, reasoning_effort: 'high' },
  ],
  [
    'openai-responses',
    'gpt-5.6-sol',
    'https://api.openai.com/v1/responses',
    BEARER,
    { max_output_tokens: 100, reasoning: { effort: 'high', summary: 'auto' }, store: false },
  ],
  [
    'gemini',
    'gemini-3.7-flash',
    'https://generativelanguage.googleapis.com/v1beta/models/gemini-3.7-flash:streamGenerateContent?alt=sse',
    { 'x-goog-api-key': 'secret-key' },
    { generationConfig: { temperature: 0.5, topP: 0.9, maxOutputTokens: 100 } },
  ],
  [
    'claude',
    'claude-haiku-4-5',
    'https://api.anthropic.com/v1/messages',
    { 'x-api-key': 'secret-key' },
    {
      ...WITHOUT_SAMPLING,
      thinking: { type: 'enabled', budget_tokens: 8192, display: 'summarized' },
      max_tokens: 8292,
    },
  ],
  [
    'deepseek',
    'deepseek-v4-pro',
    'https://api.deepseek.com/chat/completions',
    BEARER,
    { ...WITHOUT_SAMPLING, max_tokens: 100, thinking: { type: 'enabled' }, reasoning_effort: 'max' },
  ],
  [
    'qwen',
    'qwen3.7-plus',
    'https://dashscope.aliyuncs.com/compatible-mode/v1/chat/completions',
    BEARER,
    { ...SAMPLED, enable_thinking: true, thinking_budget: 8192 },
  ],
  ['qwen-portal', 'coder-model', 'https://portal.qwen.ai/v1/chat/completions', BEARER, SAMPLED],
  ['minimax', 'MiniMax-M3', 'https://api.minimax.io/v1/chat/completions', BEARER, SAMPLED],
  ['minimax-cn', 'MiniMax-M3', 'https://api.minimaxi.com/v1/chat/completions', BEARER, SAMPLED],
  ['moonshot', 'kimi-k3', 'https://api.moonshot.ai/v1/chat/completions', BEARER, WITHOUT_SAMPLING],
  ['moonshot-cn', 'kimi-k3', 'https://api.moonshot.cn/v1/chat/completions', BEARER, WITHOUT_SAMPLING],
  ['siliconflow', 'zai-org/GLM-5.2', 'https://api.siliconflow.cn/v1/chat/completions', BEARER, SAMPLED],
  [
    'openrouter',
    'openai/gpt-5.4',
    'https://openrouter.ai/api/v1/chat/completions',
    { ...BEARER, 'http-referer': addresses.siteOrigin, 'x-title': 'ParlaneAI' },
    { ...SAMPLED, reasoning: { effort: 'high', exclude: false }, stream_options: { include_usage: true } },
  ],
  [
    'ollama',
    'qwen3:8b',
    'http://127.0.0.1:11434/v1/chat/completions',
    { authorization: 'Bearer ollama' }, // which has no keys
    SAMPLED,
  ],
  ['lm-studio', 'qwen3-8b', 'http://127.0.0.1:1234/v1/chat/completions', {}, SAMPLED],
  ['groq', 'llama-3.1-8b-instant', 'https://api.groq.com/openai/v1/chat/completions', BEARER, SAMPLED],
  ['xAI', 'grok-4.3', 'https://api.x.ai/v1/responses', BEARER, { reasoning: { effort: 'high' }, store: false }],
  [
    'mistral-ai',
    'mistral-large-2512',
    'https://api.mistral.ai/v1/chat/completions',
    BEARER,
    { ...SAMPLED, document_image_limit: 8, document_page_limit: 64 },
  ],
  [
    'perplexity',
    'sonar-pro',
    'https://api.perplexity.ai/chat/completions',
    BEARER,
    { ...WITHOUT_SAMPLING, max_tokens: undefined, stream_options: undefined },
  ],
  ['volcengine', 'doubao-seed-evolving', 'https://ark.cn-beijing.volces.com/api/v3/chat/completions', BEARER, SAMPLED],
  ['chatglm-6b', 'glm-5.2', 'https://open.bigmodel.cn/api/paas/v4/chat/completions', BEARER, SAMPLED],
  [
    'github-copilot',
    'gemini-3.7-flash',
    'https://api.githubcopilot.com/chat/completions',
    { ...BEARER, 'openai-intent': 'conversation-edits' },
    SAMPLED,
  ],
  [
    'github-copilot',
    'gpt-5.3-codex',
    'https://api.githubcopilot.com/responses',
    { ...BEARER, 'openai-intent': 'conversation-edits' },
    { max_output_tokens: 100, store: false },
  ],
  [
    'opencode-go',
    'deepseek-v4-pro',
    'https://opencode.ai/zen/go/v1/chat/completions',
    { ...BEARER, ...SESSION },
    { thinking: { type: 'enabled' }, reasoning_effort: 'max' },
  ],
  [
    'opencode-zen',
    'gpt-5.4',
    'https://opencode.ai/zen/v1/responses',
    { ...BEARER, ...SESSION },
    { reasoning: { effort: 'high' }, store: false },
  ],
  [
    'opencode-zen',
    'claude-opus-5',
    'https://opencode.ai/zen/v1/messages',
    { 'x-api-key': 'secret-key', ...SESSION },
    { max_tokens: 100 },
  ],
  [
    'opencode-zen',
    'gemini-3.1-pro',
    'https://opencode.ai/zen/v1/models/gemini-3.1-pro:streamGenerateContent?alt=sse',
    { 'x-goog-api-key': 'secret-key', ...SESSION },
    { generationConfig: { maxOutputTokens: 100 } },
  ],
  [
    'bedrock',
    'us.amazon.nova-pro-v1:0',
    'https://bedrock-runtime.us-east-1.amazonaws.com/model/us.amazon.nova-pro-v1%3A0/converse-stream',
    {
      authorization: expect.stringMatching(/^AWS4-HMAC-SHA256 Credential=key-id\/\d{8}\/us-east-1\/bedrock\//),
      'x-amz-security-token': 'token',
    },
    { inferenceConfig: { temperature: 0.5, topP: 0.9, maxTokens: 100 } },
  ],
  [
    'bedrock',
    'us.anthropic.claude-haiku-4-5-20251001-v1:0',
    'https://bedrock-runtime.us-east-1.amazonaws.com/model/us.anthropic.claude-haiku-4-5-20251001-v1%3A0/converse-stream',
    {},
    { inferenceConfig: expect.not.objectContaining({ topP: 0.9 }) },
  ],
  [
    'bedrock',
    'us.anthropic.claude-opus-5',
    'https://bedrock-runtime.us-east-1.amazonaws.com/model/us.anthropic.claude-opus-5/converse-stream',
    {},
    { inferenceConfig: expect.not.objectContaining({ temperature: 0.5 }) },
  ],
  [
    'vercel-ai-gateway',
    'openai/gpt-5.4',
    'https://ai-gateway.vercel.sh/v3/ai/language-model',
    { ...BEARER, 'ai-language-model-id': 'openai/gpt-5.4' },
    { temperature: 0.5, topP: 0.9, maxOutputTokens: 100 },
  ],
  ['tencent-hunyuan', 'hunyuan-lite', 'https://api.hunyuan.cloud.tencent.com/v1/chat/completions', BEARER, SAMPLED],
  ['xiaomi-mimo', 'mimo-v2.5', 'https://api.xiaomimimo.com/v1/chat/completions', BEARER, SAMPLED],
  ['longcat', 'LongCat-2.0', 'https://api.longcat.chat/openai/v1/chat/completions', BEARER, SAMPLED],
  ['zhipu-glm-coding-plan', 'glm-5.3', 'https://open.bigmodel.cn/api/coding/paas/v4/chat/completions', BEARER, SAMPLED],
]

// A provider that is added to MODEL_CREATORS without a row fails here, and the comparison with an
// empty list prints its name.
test('every provider has its row', () => {
  const rows = new Set<string>([...REQUESTS.map(([provider]) => provider), 'azure', 'parlane-ai']) // have tests apart
  expect(Object.keys(MODEL_CREATORS).filter(provider => !rows.has(provider))).toEqual([])
})

test.each(REQUESTS)('%s is asked for %s at %s', async (provider, modelId, url, headers, body) => {
  // The two records complement each other: sent keeps the address as the model wanted it, while
  // the service sees the headers and body that really arrived.
  const { dependencies, sent } = createWatchedDependencies(service.origin)
  // Streaming is switched off for parlane-ai, and yet its first row expects stream: true, so the
  // request must stream whatever the setting says.
  const settings = { provider, modelId, temperature: 0.5, topP: 0.9, maxTokens: 100, stream: provider !== 'parlane-ai' }
  // Ollama gets an empty key, for which its row expects the word ollama in the header.
  const apiKey = provider === 'ollama' ? '' : 'secret-key'
  // Every provider gets all the credentials and picks its own. Bedrock signs with the access key,
  // so key-id appears in its authorization header, and it sends the session token along.
  const credentials = { apiKey, accessKey: 'key-id', secretKey: 'secret-key', sessionToken: 'token' }
  const providers = { [provider]: credentials }
  const model = getModel(settings, { providers, serviceKey: 'secret-key' }, { uuid: 'test' }, dependencies)
  // One level, 'high', turns into what each provider understands: an effort of high for OpenAI,
  // max for DeepSeek, a budget of 8192 tokens for Qwen and for claude-haiku-4-5. Claude counts
  // thinking within max_tokens, so the limit of 100 grows to 8192 + 100 = 8292 there, and the
  // reply keeps its room.
  const providerOptions = getReasoningProviderOptions(provider, model, 'high')
  await model.chat(question, { providerOptions, sessionId: ' a chat/7 ' })
  // The whole list is compared, so a chat may cause one request and no more.
  expect(sent.map(request => request.url)).toEqual([url])
  const request = service.requests.at(-1)
  expect(request?.headers).toMatchObject(headers)
  // As above, keys that a row may expect to be undefined have to exist. The real body comes last
  // and wins.
  expect({
    temperature: undefined,
    top_p: undefined,
    max_tokens: undefined,
    stream_options: undefined,
    ...request?.body,
  }).toMatchObject(body)
})

// The second column is undefined for providers that offer no embedding model here.
test.each<[BuiltInProviderId, string | undefined]>([
  ['openai', 'https://api.openai.com/v1/embeddings'],
  ['qwen', 'https://dashscope.aliyuncs.com/compatible-mode/v1/embeddings'],
  ['siliconflow', 'https://api.siliconflow.cn/v1/embeddings'],
  ['volcengine', 'https://ark.cn-beijing.volces.com/api/v3/embeddings'],
  ['ollama', 'http://127.0.0.1:11434/v1/embeddings'],
  ['tencent-hunyuan', 'https://api.hunyuan.cloud.tencent.com/v1/embeddings'],
  ['gemini', 'https://generativelanguage.googleapis.com/v1beta/models/embed:embedContent'],
  ['mistral-ai', 'https://api.mistral.ai/v1/embeddings'],
  ['deepseek', undefined],
  ['claude', undefined],
  ['openrouter', undefined],
])('%s turns texts into vectors at %s', async (provider, url) => {
  const sent: ApiRequest[] = []
  const apiRequest = async (request: ApiRequest) => {
    sent.push(request)
    // One answer fits both formats: data is where OpenAI's keeps the vectors, embedding.values is
    // where Gemini's does.
    return Response.json({ data: [{ embedding: [1, 2] }], embedding: { values: [1, 2] } })
  }
  const watched = { ...dependencies, request: { ...dependencies.request, apiRequest } }
  const providers = { [provider]: { apiKey: 'k' } }
  const model = getModel({ provider, modelId: 'embed' }, { providers }, { uuid: 'test' }, watched)
  const result = await model.getTextEmbeddingModel({})?.doEmbed({ values: ['A kite'] })
  // Without an address there is no model, the optional call gives undefined, and url && ... is
  // undefined too. The line after it makes sure that nothing was sent in that case.
  expect(result?.embeddings).toEqual(url && [[1, 2]])
  expect(sent.map(request => request.url)).toEqual(url ? [url] : [])
})

test('the Vercel gateway takes three steps with thoughts and tools, and lists what its models can do', async () => {
  const model = createBuiltInModel({ provider: 'vercel-ai-gateway', modelId: 'm' }, `${service.origin}/v3/ai/`)
  // The same step is scripted twice and followed by a plain text. Each call of the tool leads to
  // another request, so the chat takes three and ends with the one that calls nothing.
  const step: Step[] = [{ reasoning: 'Look.' }, { text: 'A moment.' }, { toolCall: 'look', input: {} }]
  service.script(step)
  service.script(step)
  service.script('A kite.')
  const tools = { look: { inputSchema: z.object({}), execute: async () => 'It flies.' } }
  const { contentParts } = await model.chat(question, { tools })
  expect(contentParts.map(({ type }) => type).join()).toBe('reasoning,text,tool-call,reasoning,text,tool-call,text')
  const { messages = [] } = service.requests.at(-1)?.asked ?? {}
  // The third request holds the question and both finished steps, each as an assistant's message
  // followed by the tool's result.
  expect(messages.map(({ role }) => role).join()).toBe('system,user,assistant,tool,assistant,tool')
  expect(messages.at(-1)).toMatchObject({ role: 'tool', text: 'It flies.' })
  // The maker in front of the slash decides: anthropic gives tools and vision, while a model of
  // perplexity has no capabilities entry at all.
  expect(await model.listModels?.()).toEqual([
    {
      modelId: 'anthropic/claude-opus-5',
      nickname: 'Claude Opus 5',
      type: 'chat',
      capabilities: ['tool_use', 'vision'],
    },
    { modelId: 'perplexity/sonar', nickname: 'Sonar', type: 'chat' },
  ])
})

test('no region of AWS leads a signed request elsewhere', async () => {
  const { dependencies, sent } = createWatchedDependencies(service.origin)
  // The region becomes part of the host name. With this one the slash would end the host after
  // x.elsewhere.example, and the # would turn the rest, .amazonaws.com, into a fragment. So it has
  // to be refused before anything is signed or sent.
  const providers = { bedrock: { accessKey: 'k', secretKey: 's', region: 'x.elsewhere.example/#' } }
  const model = getModel({ provider: 'bedrock', modelId: 'm' }, { providers }, { uuid: 'test' }, dependencies)
  await expect(model.chat(question, {})).rejects.toThrow('no region of AWS')
  expect(sent).toEqual([])
})

// An endpoint may be a bare resource name, a full address or a host. The name is completed with
// openai.azure.com, a host with a dot is kept. A dated version leads to the address by deployment,
// where the x is replaced by the model's id, escaped as my%20gpt. 'V1 ' is trimmed and put in
// lower case, and uses the path without a deployment.
test.each([
  ['my-resource', undefined, 'https://my-resource.openai.azure.com/openai/v1/chat/completions'],
  [
    'https://my-resource.openai.azure.com/openai/deployments/x',
    '2024-10-21',
    'https://my-resource.openai.azure.com/openai/deployments/my%20gpt/chat/completions?api-version=2024-10-21',
  ],
  ['gateway.example', 'V1 ', 'https://gateway.example/openai/v1/chat/completions?api-version=v1'],
])('Azure at %s with version %s is asked at %s', async (endpoint, apiVersion, url) => {
  const { dependencies, sent } = createWatchedDependencies(service.origin)
  const providers = { azure: { apiKey: 'secret-key', endpoint, apiVersion } }
  const model = getModel({ provider: 'azure', modelId: 'my gpt' }, { providers }, { uuid: 'test' }, dependencies)
  await model.chat(question, {})
  expect(sent.map(request => request.url)).toEqual([url])
  // Azure expects a key in this header; a bearer token in authorization is meant for sign-in by
  // Entra ID, so the key must not appear there.
  expect(sent[0]?.headers).toMatchObject({ 'api-key': 'secret-key' })
  expect(sent[0]?.headers).not.toHaveProperty('authorization')
})

// People choose the id of their own provider, and it may say who they are. The report therefore
// carries the word custom in its place.
test('a reply that fails for no known reason is reported without the name of people’s own provider', async () => {
  const scope = { setTag: vi.fn(), setExtra: () => {} }
  // Runs the callback at once with the scope from above, so that the tags it sets can be looked at
  // afterwards.
  const sentry = { captureException: () => {}, withScope: (callback: (to: typeof scope) => void) => callback(scope) }
  const model = getModel(
    { provider: 'home-of-ann', modelId: 'm' },
    {
      providers: { 'home-of-ann': { apiKey: 'key', apiHost: service.origin, models: [{ modelId: 'm' }] } },
      customProviders: [{ id: 'home-of-ann', name: 'Ann', type: 'openai', isCustom: true }],
    },
    { uuid: 'test' },
    { ...dependencies, sentry },
  )
  // An error from the caller's own callback is neither a refusal by the provider nor a failure of
  // the network, so it counts as unknown and is reported.
  const onResultChange = () => {
    throw new Error('Odd')
  }
  await expect(model.chat(question, { onResultChange })).rejects.toThrow('Odd')
  expect(scope.setTag).toHaveBeenCalledWith('provider_name', 'custom')
})
