// Every format a model can speak, against a service on this machine.
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { z } from 'zod'
import { createTestDependencies } from '../../../tests/services/model-dependencies'
import { type ModelService, startModelService } from '../../../tests/services/model-service'
import type { Reply } from '../../../tests/services/replies'
import { NetworkError } from '../errors/errors'
import type { ModelProviderType, ProviderModelInfo } from '../providers/provider-records'
import type { ChatStreamPart } from './call/model-call'
import { getModel } from './get-model'

/**
 * The service is started with this key, and the error tests search for it in what the user would
 * be told.
 */
const KEY = 'sk-0123456789-secret'
const PICTURE = 'iVBORw0KGgo='

/**
 * One service for all tests. Scripted replies are used up in order, one for each request, and
 * "Done." answers when none is left. Its list of requests keeps growing, so tests look at the last
 * entry or count from where they began.
 */
let service: ModelService
beforeAll(async () => {
  service = await startModelService({ key: KEY, reply: () => 'Done.' })
})
afterAll(() => service.close())

/**
 * Builds a model of the given format that talks to the local service. The options also go to the
 * test dependencies, and what those record, such as stored images, is returned beside the model.
 */
function createModel(
  type: ModelProviderType,
  more: {
    stream?: boolean
    silenceLimitMs?: number
    model?: Partial<ProviderModelInfo>
    apiKey?: string
    apiHost?: string
  } = {},
) {
  const { dependencies, ...seen } = createTestDependencies(more)
  // Gemini's host is given without the version in its path, the others with it.
  const apiHost = more.apiHost ?? `${service.origin}${type === 'gemini' ? '' : '/v1'}`
  const modelInfo = {
    modelId: 'gemini-3-image',
    capabilities: ['tool_use', 'vision'],
    ...more.model,
  } as ProviderModelInfo
  // The id "mine" ties three places together: the chosen provider, its key and host, and the
  // custom entry that sets the format.
  const model = getModel(
    { provider: 'mine', modelId: modelInfo.modelId, stream: more.stream },
    {
      providers: { mine: { apiKey: more.apiKey ?? KEY, apiHost, models: [modelInfo] } },
      customProviders: [{ id: 'mine', name: 'Mine', type, isCustom: true }],
    },
    { uuid: 'test' },
    dependencies,
  )
  return { model, ...seen }
}

const question = [{ role: 'user' as const, content: 'What is on it?' }]

/**
 * Reads a stream to its end. When the stream throws, the parts read so far are lost, so tests that
 * need them run a loop of their own.
 */
async function read(stream: AsyncIterable<ChatStreamPart>) {
  const parts: ChatStreamPart[] = []
  for await (const part of stream) parts.push(part)
  return parts
}

const textOf = (parts: ChatStreamPart[], type: 'text-delta' | 'reasoning-delta') =>
  parts.map(part => (part.type === type ? part.text : '')).join('')

describe.each(['openai', 'openai-responses', 'claude', 'gemini'] as const)('%s', type => {
  test.each([true, false])('a reply with reasoning, a tool and its result (streamed: %s)', async stream => {
    const { model } = createModel(type, { stream })
    // The first reply asks for the tool, and the second answers its result. The texts of both
    // steps therefore come out joined as "One moment.A red kite."
    service.script([{ reasoning: 'Look first.' }, { text: 'One moment.' }, { toolCall: 'look', input: { at: 'it' } }])
    service.script({ steps: [{ text: 'A red kite.' }], ending: { inputTokens: 30, outputTokens: 4 } })
    const execute = vi.fn(async () => ({ seen: 'a kite' }))

    const parts = await read(
      model.chatStream(question, { tools: { look: { inputSchema: z.object({ at: z.string() }), execute } } }),
    )

    expect(textOf(parts, 'reasoning-delta')).toBe('Look first.')
    expect(textOf(parts, 'text-delta')).toBe('One moment.A red kite.')
    expect(execute).toHaveBeenCalledWith({ at: 'it' }, expect.anything())
    // The second request must end with the tool's result, whatever shape the format gives it.
    expect(service.requests.at(-1)?.asked?.messages.at(-1)).toMatchObject({
      role: 'tool',
      text: expect.stringContaining('a kite'),
    })
    expect(parts.at(-1)).toMatchObject({
      type: 'finish',
      finishReason: 'stop',
      totalUsage: { outputTokens: expect.any(Number) },
    })
    // Only the second reply states its usage, so exact numbers can be expected of the last step
    // but not of the total.
    const last = parts.findLast(part => part.type === 'finish-step')
    expect(last?.usage).toMatchObject({ inputTokens: 30, outputTokens: 4 })
  })

  test('pictures in the question reach the service, as data and as an address', async () => {
    const { model } = createModel(type)
    // The address itself has to be in the request, so a picture that was downloaded and sent as
    // data would not pass.
    const address = 'http://127.0.0.1:9/kite.png'
    const content = [
      { type: 'text' as const, text: 'What is on these?' },
      { type: 'image' as const, image: PICTURE, mediaType: 'image/png' },
      { type: 'image' as const, image: address, mediaType: 'image/png' },
    ]
    service.script('Two kites.')
    await read(model.chatStream([{ role: 'user', content }], {}))
    // Searching the whole body as text spares the test from knowing where each format puts a
    // picture.
    const sent = JSON.stringify(service.requests.at(-1)?.body)
    expect(sent).toContain(PICTURE)
    expect(sent).toContain(address)
  })

  test.each(['length', 'content-filter'] as const)(
    'a reply that ends by its %s before any text says so',
    async reason => {
      const { model } = createModel(type)
      // No text but a stated reason is a valid end, unlike the reply without anything further
      // down, which is an error.
      service.script({ steps: [], ending: { reason } })
      expect((await read(model.chatStream(question, {}))).at(-1)).toMatchObject({
        type: 'finish',
        finishReason: reason,
      })
    },
  )

  // Called without a reason, abort() supplies an AbortError. A number has no name to be known by,
  // so a stop has to be recognised by the signal and not by the kind of error.
  test.each([
    ['an AbortError', undefined],
    ['a time', 1234],
  ])('a stop with %s as its reason ends the stream and the request', async (_, reason) => {
    const { model } = createModel(type)
    // After its text this reply stays open without a word, so nothing but the stop can end it.
    service.script([{ text: ['The beginning', ' of it'] }, 'stall'])
    const stop = new AbortController()
    const parts: ChatStreamPart[] = []
    for await (const part of model.chatStream(question, { signal: stop.signal })) {
      parts.push(part)
      if (textOf(parts, 'text-delta') === 'The beginning of it') stop.abort(reason)
    }
    // A stop is told by a last part and not by an exception, so the loop above ends normally.
    expect(parts.at(-1)?.type).toBe('abort')
    // The service notices the closed connection a little later, hence the await.
    expect(await service.requests.at(-1)?.ended).toMatchObject({ how: 'left' })
  })

  test('a reader that goes away ends the request', async () => {
    const { model } = createModel(type)
    service.script([{ text: ['The beginning', ' of it'] }, 'stall'])
    // Leaving the loop calls the iterator's return(), and that has to reach the request, which
    // would otherwise hang on the stalled reply.
    for await (const part of model.chatStream(question, {})) if (part.type === 'text-delta') break
    expect(await service.requests.at(-1)?.ended).toMatchObject({ how: 'left' })
  })

  test('a lost connection keeps what had arrived', async () => {
    const { model } = createModel(type)
    // The pause gives the text time to arrive before the connection breaks.
    service.script([{ text: ['The beginning', ' of it'] }, { pause: 20 }, 'break'])
    const parts: ChatStreamPart[] = []
    // The parts are gathered outside the function, so they outlive the exception.
    const reading = async () => {
      for await (const part of model.chatStream(question, {})) parts.push(part)
    }
    await expect(reading()).rejects.toThrow(NetworkError)
    expect(textOf(parts, 'text-delta')).toBe('The beginning of it')
  })

  // The blanks in front are deliberate: a page has to be recognised in spite of them. The word
  // "nginx" shows whether its markup leaks into the message.
  const page = '  <!DOCTYPE html><html><body>nginx</body></html>'
  test.each<[string, Reply, RegExp]>([
    ['an HTML error page', { status: 418, body: page }, /HTTP 418 - The server returned an HTML error page/],
    ['a home page', { status: 200, body: page }, /HTTP 200 - The server returned an HTML error page/],
    ['an error that quotes the key', { status: 400, body: { error: { message: `Bad key ${KEY}` } } }, /Bad key \*{3}/],
    ['an error event', [{ text: 'Well' }, { error: `Overloaded, ${KEY}`, status: 503 }], /Overloaded, \*{3}/],
    ['a malformed event', [{ text: 'Well' }, { raw: 'data: {"half": \n\n' }], /JSON parsing failed/],
    ['an empty reply', [], /The reply is empty/],
    ['silence', ['stall'], /^Network Error: The service does not answer/],
    ['silence after a word', [{ text: 'Well' }, 'stall'], /^Network Error: The service does not answer/],
    ['a refused connection', ['break'], /^Network Error: /],
  ])('%s is told as what it is, once, and leaves nothing open', async (name, reply, told) => {
    // The names of the cases matter here: those that begin with "silence" get a limit of 200 ms,
    // the rest keep the default.
    const { model } = createModel(type, { silenceLimitMs: name.startsWith('silence') ? 200 : undefined })
    service.script(reply)
    const before = service.requests.length
    // If the read succeeds by mistake, this holds a list of parts, the text becomes "undefined
    // undefined", and no pattern matches.
    const error = await read(model.chatStream(question, {})).catch(error => error)
    // The body of the response is checked too, since a key could be quoted there as well as in the
    // message.
    const text = `${error.message} ${error.responseBody}`
    expect(text).toMatch(told)
    expect(text).not.toMatch(new RegExp(`${KEY}|nginx`))
    // One request means no second try. That holds even for the 503 event, because text had already
    // come; as the first event it would be tried again, as a later test shows.
    expect(service.requests.length).toBe(before + 1)
    // Waits until the service sees the request end, so a connection left open makes the test run
    // out of time.
    await service.requests.at(-1)?.ended
  })
})

test('a reply that its service calls a web page is read all the same', async () => {
  const { model } = createModel('openai')
  // The finish reason is needed: the body has no end marker, and a reply with neither counts as
  // failed.
  const choice = { index: 0, delta: { content: 'Yes.' }, finish_reason: 'stop' }
  service.script({ status: 200, body: `data: ${JSON.stringify({ choices: [choice] })}\n\n` })
  expect(textOf(await read(model.chatStream(question, {})), 'text-delta')).toBe('Yes.')
})

// In the second case the stream ends in the middle of a line, so what is left over at the end has
// to be read as well.
test.each([
  ['the end marker', 'data: [DONE]\n\n'],
  ['an end marker that no line follows', 'data: [DONE]'],
])('an answer without a finish reason is whole after %s', async (_, marker) => {
  const { model } = createModel('openai')
  // The tool call comes without a finish reason too, and still the tool must run and a second
  // request follow.
  service.script([{ toolCall: 'look' }, { raw: marker }, 'end'])
  service.script([{ text: 'A kite.' }, { raw: marker }, 'end'])
  const look = { inputSchema: z.object({}), execute: async () => 'a kite' }
  const parts = await read(model.chatStream(question, { tools: { look } }))
  expect(textOf(parts, 'text-delta')).toBe('A kite.')
  expect(parts.at(-1)).toMatchObject({ type: 'finish', finishReason: 'stop' })
})

test('an answer that ends without a finish reason or an end marker has failed', async () => {
  const { model } = createModel('openai')
  // The connection closes in good order here, so only the lack of both marks tells that the answer
  // is incomplete.
  service.script([{ text: 'A kite' }, 'end'])
  await expect(read(model.chatStream(question, {}))).rejects.toThrow('without a finish reason')
})

// Status 503 may be retried as long as nothing of the reply has been passed on. An error event at
// the very start still counts as that.
test.each<[string, Reply]>([
  ['before the reply', { status: 503 }],
  ['as its first event', [{ error: 'Overloaded', status: 503 }]],
])('a passing failure %s is tried again and told', async (_, failure) => {
  const { model } = createModel('openai')
  service.script(failure)
  service.script('Here it is.')
  const parts = await read(model.chatStream(question, {}))
  // Exactly one notice is expected. It names the coming try, 2, out of the 5 that RETRY_CONFIG
  // allows.
  expect(parts.filter(part => part.type === 'status')).toEqual([
    { type: 'status', status: { type: 'retrying', attempt: 2, maxAttempts: 5, error: expect.any(String) } },
  ])
  expect(textOf(parts, 'text-delta')).toBe('Here it is.')
})

test('a stop ends the waiting for the next try', async () => {
  const { model } = createModel('openai')
  const stop = new AbortController()
  service.script({ status: 503 })
  const before = service.requests.length
  const parts: ChatStreamPart[] = []
  for await (const part of model.chatStream(question, { signal: stop.signal })) {
    parts.push(part)
    // The notice comes before the wait, so this stop falls into it. The count below shows that no
    // second request was sent.
    if (part.type === 'status') stop.abort()
  }
  expect(parts.at(-1)?.type).toBe('abort')
  expect(service.requests.length).toBe(before + 1)
})

test('a picture in the reply is stored and becomes a part of it', async () => {
  const { model, images } = createModel('gemini')
  service.script([{ text: 'Here: ' }, { picture: PICTURE }])
  const { contentParts } = await model.chat(question, {})
  // Should nothing have been stored, both names are undefined and the check of the data URL fails,
  // instead of the destructuring.
  const [storageKey, dataUrl] = [...images][0] ?? []
  expect(contentParts).toEqual([
    { type: 'text', text: 'Here: ' },
    { type: 'image', storageKey },
  ])
  expect(dataUrl).toBe(`data:image/png;base64,${PICTURE}`)
})

// On a redirect to another origin fetch drops the Authorization header but keeps custom ones, so a
// key in such a header would travel along. The second service has another port and thereby another
// origin, and it must not be asked at all.
test('a key with a header of its own does not follow a redirect', async () => {
  const thief = await startModelService()
  const location = `${thief.origin}/v1/messages`
  service.script({ status: 307, headers: { location } })
  const { model } = createModel('claude')
  await expect(read(model.chatStream(question, {}))).rejects.toThrow('another address')
  expect(thief.requests).toEqual([])
  await thief.close()
})

test('before each step the caller may change what is sent, and learns what it is', async () => {
  const { model } = createModel('openai')
  // At 4 characters a token each result counts for about 2,250. Three make 6,750, above the 4,500
  // at which clearing starts for a threshold of 5,000.
  const look = { inputSchema: z.object({}), execute: async () => 'x'.repeat(9000) }
  for (const at of [1, 2, 3]) service.script([{ toolCall: 'look', input: { at } }])
  service.script('Done.')
  const sent: { tools: string[]; size: number }[] = []
  await read(
    model.chatStream(question, {
      tools: { look, other: look },
      // Both tools are offered to the run, but "other" may show up neither in the callback nor in
      // the request.
      prepareStep: () => ({ activeTools: ['look'] }),
      contextPressure: { thresholdTokens: 5000 },
      // Called once for each request with what is really sent, after the choice of tools and the
      // clearing.
      onRequestResolved: ({ tools, modelMessages }) => {
        sent.push({ tools: Object.keys(tools), size: JSON.stringify(modelMessages).length })
      },
    }),
  )
  expect(sent.map(({ tools }) => tools)).toEqual([['look'], ['look'], ['look'], ['look']])
  // Three results of 9000 characters would be too many: the first is cleared in the last request.
  expect(sent[3]?.size).toBeLessThan(20_000)
  expect(service.requests.at(-1)?.asked?.toolNames).toEqual(['look'])
  expect(JSON.stringify(service.requests.at(-1)?.body)).toContain('Old tool result cleared')
})

// A limit of 0 means none: two scripted tool calls are followed by the default reply, which makes
// three requests. With a limit of 2 the run ends after the second call.
test.each([
  [2, 2],
  [0, 3],
])('at most %i steps', async (maxSteps, requests) => {
  const { model } = createModel('openai')
  for (const _ of [1, 2]) service.script([{ toolCall: 'look' }])
  const before = service.requests.length
  await read(
    model.chatStream(question, { maxSteps, tools: { look: { inputSchema: z.object({}), execute: async () => 1 } } }),
  )
  expect(service.requests.length - before).toBe(requests)
})

describe('a model that gets nowhere with its tools', () => {
  // The place is optional and the tool always fails, so its calls are valid in form and count as
  // vain only once they repeat.
  const find = {
    inputSchema: z.object({ at: z.number().optional() }),
    execute: () => Promise.reject(new Error('Gone')),
  }
  const ask = async (calls: { toolCall: string; input?: object }[]) => {
    const { model } = createModel('openai')
    for (const call of calls) service.script([call])
    const before = service.requests.length
    // The outcome is the list of parts when the run ends well, and the error's message when it is
    // broken off.
    const outcome = await read(model.chatStream(question, { tools: { find } })).catch(error => error.message)
    return { outcome, requests: service.requests.length - before }
  }

  const at = (place: number) => ({ toolCall: 'find', input: { at: place } })
  // Five vain rounds in a row end the run. An unknown tool is vain from the first call, which
  // makes 5. A failing call is vain only when repeated, so one new call makes it 6 and two make it
  // 7.
  test.each([
    ['a tool that it does not have', [{ toolCall: 'guess' }], 'guess', 5],
    ['the same one in vain', [at(1)], 'find', 6],
    ['two in vain by turns', [at(1), at(2)], 'find', 7],
  ])('is not asked for ever when it calls %s', async (_, calls, name, most) => {
    // Exactly as many calls are scripted as may be made. One request more would get the default
    // reply and end without an error.
    const { outcome, requests } = await ask(Array.from({ length: most }, (_, index) => calls[index % calls.length]!))
    expect(outcome).toContain(`kept calling "${name}"`)
    expect(requests).toBe(most)
  })

  // All six calls fail, but each with a new input, so the count of vain rounds stays at 0 and the
  // seventh request gets the closing reply.
  test('may go on as long as it tries something else', async () => {
    const { outcome, requests } = await ask([1, 2, 3, 4, 5, 6].map(at))
    expect(outcome.at(-1)).toMatchObject({ type: 'finish', finishReason: 'stop' })
    expect(requests).toBe(7)
  })
})
