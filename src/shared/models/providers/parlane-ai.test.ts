/*
 * Runs models made by `getModel` against a local service and compares what that service received.
 * One service is started for the whole file, so its list of requests grows from test to test, and
 * the checks look at the last entry right after their own call.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createWatchedDependencies } from '../../../../tests/services/model-dependencies'
import { type ModelService, startModelService } from '../../../../tests/services/model-service'
import type { ProviderModelInfo } from '../../providers/provider-records'
import type { ChatCallOptions } from '../call/model-call'
import { getModel } from '../get-model'

let service: ModelService
beforeAll(async () => {
  service = await startModelService({
    reply: () => 'Yes.',
    other({ path, body }) {
      if (path !== '/api/ai/paint') return undefined
      // The prompt 'Nothing' gets an empty list, which the last check on painting needs to provoke
      // an error.
      return { body: { data: body.prompt === 'Nothing' ? [] : [{ b64_json: 'QQ==' }] } }
    },
  })
})
afterAll(() => service.close())

function createModel(info: ProviderModelInfo) {
  const { dependencies } = createWatchedDependencies(service.origin)
  const providers = { 'parlane-ai': { models: [info] } }
  // The temperature is set so that the cases below can tell whether sampling was sent or left out.
  const choice = { provider: 'parlane-ai', modelId: info.modelId, temperature: 0.5 }
  return getModel(choice, { providers, serviceKey: 'secret-key', language: 'de' }, { uuid: 'this-one' }, dependencies)
}

// A row holds the title, the model, the call options and the part of the request body to expect.
// The first two bracket the token limit: 64,000 is cut to 8192, while 4096 is below that and
// stays.
test.each<[string, ProviderModelInfo, ChatCallOptions, object]>([
  ['no more than the service gives', { modelId: 'claude-x', maxOutput: 64_000 }, {}, { max_tokens: 8192 }],
  ['no more than the model gives', { modelId: 'claude-x', maxOutput: 4096 }, {}, { max_tokens: 4096 }],
  [
    "DeepSeek's effort in Anthropic's format",
    { modelId: 'deepseek-v4-pro', apiStyle: 'anthropic' },
    { providerOptions: { claude: { thinking: { type: 'enabled', budgetTokens: 2000 }, effort: 'max' } } },
    { temperature: undefined, thinking: { type: 'enabled', budget_tokens: 2000 }, output_config: { effort: 'max' } },
  ],
  [
    'no effort that DeepSeek refuses in the format of responses',
    { modelId: 'deepseek-v4-pro', apiStyle: 'openai-responses' },
    { providerOptions: { openai: { reasoningEffort: 'medium' } } },
    { temperature: undefined, reasoning: undefined, store: false },
  ],
  [
    'a switch of older chats',
    { modelId: 'deepseek-v4-pro' },
    { providerOptions: { openaiCompatible: { reasoning: { enabled: false } } } },
    { temperature: 0.5, thinking: { type: 'disabled' } },
  ],
])('%s', async (_, info, options, body) => {
  await createModel(info).chat([{ role: 'user', content: 'Well?' }], options)
  // `toMatchObject` wants an expected key to exist even when its value is undefined. The two
  // defaults supply it for fields left out of the body, and a value that was sent overrides them
  // and fails the row.
  expect({ temperature: undefined, reasoning: undefined, ...service.requests.at(-1)?.body }).toMatchObject(body)
})

test('most models paint at the endpoint for pictures, all at once', async () => {
  const model = createModel({ modelId: 'brush-2', type: 'image' })
  const shown: string[] = []
  const request = { prompt: 'A kite', num: 3, images: [{ imageUrl: 'https://pictures.example/a.png' }] }
  // Three pictures take three requests with one body, of which the last is compared below.
  expect(await model.paint(request, undefined, image => shown.push(image))).toEqual(['QQ==', 'QQ==', 'QQ=='])
  expect(shown).toHaveLength(3)
  expect(service.requests.at(-1)?.body).toEqual({
    prompt: 'A kite',
    model: 'brush-2',
    images: [{ image_url: 'https://pictures.example/a.png' }],
    response_format: 'b64_json',
    style: 'vivid',
    uuid: 'this-one',
    language: 'de',
  })
  await expect(model.paint({ prompt: 'Nothing', num: 1 })).rejects.toThrow('Invalid response format')
})

// One request may bring several pictures: `num` is 1, yet two URLs come back, in the order of the
// reply and with their own media types.
test('those of Google paint as in a chat, with pictures to go by', async () => {
  service.script([{ picture: 'QQ==' }, { picture: 'Qg==', mediaType: 'image/jpeg' }])
  const images = [{ imageUrl: 'data:image/png;base64,QUJD' }]
  const urls = await createModel({ modelId: 'gemini-3-pro-image' }).paint({ prompt: 'A kite', num: 1, images })
  expect(urls).toEqual(['data:image/png;base64,QQ==', 'data:image/jpeg;base64,Qg=='])
  expect(service.requests.at(-1)?.asked?.messages).toMatchObject([{ text: 'A kite', pictures: 1 }])
})
