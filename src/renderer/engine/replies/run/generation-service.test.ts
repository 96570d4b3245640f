/*
 * Runs a reply from question to stored ending against a scripted model and stores held in memory.
 * `createChat` builds the chat, the fakes and the service; a test passes an async generator that
 * plays the model, changes some fakes if it has to, calls `run` and reads the written messages.
 * The cases cover plain replies, stops, failures, pauses at the tool limit, the question about
 * agent mode and the timing of intermediate writes. Scripts often stop the chat or hang on purpose
 * from inside the stream, so the order of their yields and awaits is part of what is tested.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ApiError } from '../../../../shared/errors/errors'
import type { ChatCallOptions, ChatStreamPart } from '../../../../shared/models/call/model-call'
import type { Message, MessageToolCallPart } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import { createDefaultSettings } from '../../../../shared/settings/default-settings'
import type { AgentModeEntry } from '../../../../shared/settings/session-settings'
import { ToolCallLimitPausedError } from '../../../core/pauses/tool-call-limit'
import type { GenerationDependencies, GenerationOptions, PreparedGeneration } from '../generation-dependencies'
import { GenerationRuntimeStore } from '../running-replies'
import { GenerationService } from './generation-service'

/** A chat in memory, and a model that says what the test scripts. */
function createChat(script: (options: ChatCallOptions) => AsyncIterable<object>) {
  // The reply stands at index 1, after one user message, so the chat is at its first turn. `stop`
  // below names the same id `reply`.
  const target: Message = { id: 'reply', role: 'assistant', contentParts: [], generating: true }
  const session: Session = {
    id: 'chat',
    name: '',
    messages: [{ id: 'question', role: 'user', contentParts: [{ type: 'text', text: 'Hi' }] }, target],
  }
  // Holds each stored version in order, so its length counts the writes; `shown` does the same for
  // updates of the cache alone.
  const stored: Message[] = []
  const shown: Message[] = []
  const blobs = new Map<string, string>()
  const runtime = new GenerationRuntimeStore()
  // One object is handed out for each preparation. Tests change its fields before they call `run`.
  const prepared: PreparedGeneration = {
    coreMessages: [],
    tools: {},
    chatOptions: {},
    infoParts: [],
    isToldByOthers: false,
  }
  const host = {
    getConfig: async () => ({ uuid: '' }),
    getAgentModeEntry: (): AgentModeEntry => ({ value: 'off', locked: false, lockReason: null }),
    setAgentMode: vi.fn(),
    createPictureStorageKey: (sessionId: string, messageId: string) => `picture:${sessionId}:${messageId}`,
    markFirstSuccessfulChatCompleted: vi.fn(),
    afterMessageGenerated: vi.fn(),
    now: Date.now,
  }
  const model = {
    // The script receives the call options, so it can use the tools and `prepareStep` it was
    // given, as a model call would.
    chatStream: (_: unknown, options: ChatCallOptions) => script(options) as AsyncIterable<ChatStreamPart>,
    isSupportToolUse: () => true,
    normalizeCompletedResponse: (parts: unknown) => parts,
  } as any
  const dependencies: GenerationDependencies = {
    sessions: {
      getSession: async () => session,
      // An error with the message `gone` stands for a chat that was deleted.
      isSessionMissingError: error => error instanceof Error && error.message === 'gone',
      getSessionSettings: async () => ({}),
      initializeTargetMessage: async message => ({ ...message, generating: true }),
      persistStreamingMessage: async (_, message) => void stored.push(message),
      insertMessageAfter: async () => {},
      updateStreamingCache: (_, message) => void shown.push(message),
      findTargetMessageIndex: () => ({ messages: session.messages, index: 1 }),
      getCompactionPointsForTarget: () => undefined,
      // Puts the bare error text on the message, so tests can look for the words they threw.
      handleGenerationError: (error, message) => ({ ...message, generating: false, error: String(error) }),
    },
    settings: { getSettings: createDefaultSettings },
    models: {
      createContext: async () => ({ model, context: {} as any }),
      // Asking a model outside the conversation fails the test unless the test puts its own
      // function here.
      askForText: () => expect.fail('asked beside the conversation'),
    },
    preparation: { prepare: async () => prepared, buildToolsForPausedToolCall: async () => prepared.tools },
    runtime,
    queue: { pause: vi.fn(), wake: vi.fn(), registerSteeringConsumer: () => undefined },
    blobs: { get: async key => blobs.get(key) ?? null, set: async (key, text) => void blobs.set(key, text) },
    attachments: { read: async () => null },
    capabilities: { supports: () => false },
    host,
    analytics: { trackGenerate: () => {}, trackSuggestionDecision: vi.fn(), captureException: vi.fn() },
    logger: { log: () => {} },
  }
  // The service keeps a reference to this object, so functions replaced after this line are still
  // picked up when a run starts.
  const service = new GenerationService(dependencies)
  return {
    dependencies,
    model,
    prepared,
    session,
    stored,
    shown,
    blobs,
    runtime,
    host,
    run: (options?: GenerationOptions, message = target) => service.orchestrate('chat', message, options),
    stop: () => runtime.beginStop('chat', 'reply', Date.now()),
    // A getter, because the last version changes with each write; reading it before a run gives
    // undefined.
    get last() {
      return stored.at(-1)!
    },
  }
}

const text = (value: string) => ({ type: 'text-delta', text: value })
const finish = { type: 'finish', finishReason: 'stop', totalUsage: { inputTokens: 1, outputTokens: 2, totalTokens: 3 } }
/**
 * Awaiting this hangs for good, which plays a model that has fallen silent and does not react to a
 * stop.
 */
const never = new Promise<void>(() => {})

test('a reply is stored before it begins and when it is done', async () => {
  const chat = createChat(async function* () {
    yield* [{ type: 'start' }, text('Hel'), text('lo'), { type: 'finish-step' }, finish]
  })
  await chat.run({ operationType: 'send_message' })
  // Two writes in all: the empty message before the model is asked and the finished one. The two
  // text pieces arrive too quickly for a write in between.
  expect(chat.stored).toHaveLength(2)
  expect(chat.stored[0]).toMatchObject({ generating: true, contentParts: [] })
  expect(chat.last).toMatchObject({
    generating: false,
    contentParts: [{ type: 'text', text: 'Hello' }],
    finishReason: 'stop',
    usage: { totalTokens: 3 },
    firstTokenLatency: expect.any(Number),
    status: [],
  })
  expect(chat.host.markFirstSuccessfulChatCompleted).toHaveBeenCalled()
  expect(chat.host.afterMessageGenerated).toHaveBeenCalledWith('chat', chat.last)
  expect(chat.runtime.get('chat')).toBeUndefined()
})

test('a step begins when the chat holds what the last one has brought, and whether others have had a say', async () => {
  const chat = createChat(async function* ({ prepareStep }) {
    // The mark has to be on the shown message before the model's first chunk is read, not just at
    // the end.
    expect(chat.shown.at(-1)?.isToldByOthers).toBe(true)
    let hasBegun = false
    // Asks for step 1 while step 0 is still streaming. The promise has to stay open until the
    // reader has taken the `finish-step` chunk below.
    const next = Promise.resolve(prepareStep?.({ stepNumber: 1, messages: [] } as any)).then(() => {
      hasBegun = true
    })
    yield text('Read')
    // The generator resumes here when the reader asks for the next chunk, so the text has been
    // taken already, and still the next step must not have begun.
    expect(hasBegun).toBe(false)
    yield { type: 'finish-step' }
    await next
    yield finish
  })
  chat.prepared.isToldByOthers = true
  await chat.run()
  expect(chat.last).toMatchObject({ contentParts: [{ text: 'Read' }], isToldByOthers: true })
})

// The first case brings the outside text through a source part in the stream, the second through a
// file on the question, with nothing unusual in the answer.
test.each([
  ['the model has searched the web by itself', {}, [{ type: 'source', sourceType: 'url', id: '1', url: 'a' }]],
  ['it was written from a file', { files: [{ id: 'f', name: 'a.pdf', fileType: '' }] }, []],
])('others have had a say in a reply when %s', async (_, question, parts) => {
  const chat = createChat(async function* () {
    yield* [text('Read'), ...parts, finish]
  })
  Object.assign(chat.session.messages[0] ?? {}, question)
  await chat.run()
  expect(chat.last?.isToldByOthers).toBe(true)
})

test('a reply that goes on after a pause counts what it took before', async () => {
  const chat = createChat(async function* () {
    yield* [text('Done'), finish]
  })
  // Each run adds the 1, 2 and 3 tokens of `finish` to what stands on the message: 10 + 1 = 11, 20
  // + 2 = 22 and 30 + 3 = 33. The cached 5 stays, since `finish` tells of no cached tokens.
  const usage = { inputTokens: 10, outputTokens: 20, totalTokens: 30, cachedInputTokens: 5 }
  await chat.run()
  await chat.run({ appendToMessage: true }, { ...chat.last, usage, generationDuration: 60_000 })
  expect(chat.last.usage).toMatchObject({ inputTokens: 11, outputTokens: 22, totalTokens: 33, cachedInputTokens: 5 })
  expect(chat.last.generationDuration).toBeGreaterThanOrEqual(60_000)
  // Without `appendToMessage` the old numbers are dropped, so the total is back at 3.
  await chat.run({}, chat.last)
  expect(chat.last.usage).toMatchObject({ totalTokens: 3 })
})

test('a stop ends the reply at once with what had arrived, even if the model does not react', async () => {
  const chat = createChat(async function* () {
    yield { type: 'reasoning-delta', text: 'Hm' }
    // This line runs when the next chunk is requested, so the reasoning text has arrived. The
    // generator then never yields again, and the run can end only if waiting for a chunk gives way
    // to the stop.
    chat.stop()
    await never
  })
  await chat.run()
  expect(chat.last).toMatchObject({ generating: false, finishReason: 'canceled', contentParts: [{ text: 'Hm' }] })
  // Reasoning that is cut off still gets its duration.
  expect(chat.last.contentParts[0]).toHaveProperty('duration')
})

test('the next run waits until the stream of a stopped one has closed', async () => {
  const events: string[] = []
  let close = () => {}
  const closed = new Promise<void>(resolve => {
    close = resolve
  })
  const chat = createChat(async function* () {
    events.push('asked')
    try {
      yield text('A')
      // Holds in the first run alone: by the second, `events` has the entries asked, closed and
      // asked, so that reply runs to its end.
      if (events.length === 1) chat.stop()
      yield text('B')
    } finally {
      // Keeps the first stream open after its run has ended, until the test calls `close`.
      await closed
      events.push('closed')
    }
  })
  await chat.run()
  chat.runtime.clear('chat')
  const next = chat.run()
  // Two writes belong to the first run and the third is the opening one of the second. That run
  // has therefore begun, yet the model has been asked just once.
  await expect.poll(() => chat.stored.length).toBe(3)
  expect(events).toEqual(['asked'])
  close()
  await next
  expect(events).toEqual(['asked', 'closed', 'asked', 'closed'])
})

test('a stop that came before the run keeps the model from being asked', async () => {
  const chat = createChat(() => expect.fail('asked'))
  // The stop is recorded before any run of this reply exists, and the run has to find it when it
  // starts.
  chat.runtime.requestAbort('chat', 'reply', 1)
  await chat.run()
  expect(chat.last).toMatchObject({ generating: false, finishReason: 'canceled' })
})

test.each([
  ['in mid-reply', { script: true }],
  ['after the last word', { end: true }],
  ['while it is prepared', { prepare: true }],
  ['while the model is chosen', { model: true }],
])('a failure %s is told on the reply, and what had arrived stays', async (_, at) => {
  const chat = createChat(async function* () {
    yield text('A')
    // The case `after the last word` lets the stream end normally, because there the failure comes
    // from normalizing the finished parts.
    if (!('end' in at)) throw new ApiError('gone wrong')
  })
  const fail = () => Promise.reject(new ApiError('gone wrong'))
  if ('prepare' in at) chat.dependencies.preparation.prepare = fail
  if ('model' in at) chat.dependencies.models.createContext = fail
  if ('end' in at) {
    chat.model.normalizeCompletedResponse = () => {
      throw new ApiError('gone wrong')
    }
  }
  await chat.run()
  expect(chat.last).toMatchObject({ generating: false, error: expect.stringContaining('gone wrong') })
  // The text `A` survives in the two cases where the stream had begun; in the other two nothing
  // had arrived, so the content stays empty.
  expect(chat.last.contentParts).toEqual('script' in at || 'end' in at ? [{ type: 'text', text: 'A' }] : [])
})

test('a chat that is deleted on the way ends the run without a word', async () => {
  const chat = createChat(() => expect.fail('asked'))
  chat.dependencies.preparation.prepare = () => Promise.reject(new Error('gone'))
  await chat.run()
  // The opening write is the only one: no failure and no ending is stored for a chat that is gone.
  expect(chat.stored).toHaveLength(1)
})

describe('where the mode of a chat is open, a model is asked whether its first message calls for an agent', () => {
  const answer = async function* () {
    yield* [text('Hello'), finish]
  }
  const createOpenChat = (decide: () => string | Promise<string>, script: () => AsyncIterable<object> = answer) => {
    const chat = createChat(script)
    // The async wrapper turns a `decide` that throws at once into a rejected promise, as a failed
    // request would be.
    const asked = vi.fn(async () => decide())
    chat.dependencies.capabilities.supports = () => true
    // The mode has to be `auto` and tool use supported, or the question would not be asked at all.
    chat.host.getAgentModeEntry = () => ({ value: 'auto', locked: false, lockReason: null })
    chat.dependencies.models.askForText = asked
    // Spreading reads the getter `last` once, before anything is stored, so the copy would stay
    // undefined. `readLast` looks at the original each time.
    return { ...chat, asked, readLast: () => chat.last }
  }

  test('a suggestion stands in place of the answer', async () => {
    const chat = createOpenChat(
      () => 'Sure.\n{"suggest": true, "reason": "needs files"}',
      () => expect.fail('answered'),
    )
    await chat.run({ operationType: 'send_message' })
    expect(chat.readLast()).toMatchObject({
      generating: false,
      contentParts: [{ type: 'agent-mode-suggestion', reason: 'needs files' }],
      finishReason: 'agent-mode-suggested',
    })
    // A suggestion is not an answer, so it doesn't count as a completed chat, and the mode stays
    // open for the user to choose.
    expect(chat.host.markFirstSuccessfulChatCompleted).not.toHaveBeenCalled()
    expect(chat.host.setAgentMode).not.toHaveBeenCalled()
  })

  test.each<[string, () => string]>([
    ['that is no decision', () => '{"suggest": "yes"}'],
    ['that failed', () => expect.fail('no connection')],
  ])('an answer %s suggests nothing, and the chat is a plain one from now on', async (_, decide) => {
    const chat = createOpenChat(decide)
    await chat.run({ operationType: 'send_message' })
    expect(chat.readLast().contentParts).toEqual([{ type: 'text', text: 'Hello' }])
    expect(chat.host.setAgentMode).toHaveBeenCalledWith('chat', 'off')
  })

  test.each<[string, GenerationOptions]>([
    ['after people have declined', { operationType: 'send_message', skipAgentModeSuggestion: true }],
    ['for an answer that is written anew', { operationType: 'regenerate' }],
  ])('nobody is asked %s', async (_, options) => {
    const chat = createOpenChat(() => '{"suggest": true}')
    await chat.run(options)
    expect(chat.asked).not.toHaveBeenCalled()
  })

  test('a stop does not wait for the decision', async () => {
    const chat = createOpenChat(() => {
      // Stops while the question is still out; the promise returned next never settles.
      chat.stop()
      return never.then(() => '')
    })
    await chat.run({ operationType: 'send_message' })
    expect(chat.readLast()).toMatchObject({ generating: false, finishReason: 'canceled' })
  })
})

describe('tool calls', () => {
  const call = (toolCallId: string) => ({ type: 'tool-call', toolCallId, toolName: 'look', input: {} })
  const result = (toolCallId: string, output: unknown) => ({ type: 'tool-result', toolCallId, output })
  // The shape in which the stream tells that a call was refused because the limit was reached.
  const limit = (toolCallId: string) => ({
    type: 'tool-error',
    toolCallId,
    toolName: 'look',
    input: {},
    error: new ToolCallLimitPausedError(toolCallId, 'look', 25),
  })
  // Reads the parts as tool calls; a part of another kind would show up here as undefined.
  const states = ({ contentParts }: Message) => contentParts.map(part => (part as MessageToolCallPart).state)

  test('a call refused at the limit waits, and one that still runs beside it is left to end', async () => {
    const chat = createChat(async function* () {
      // Call 2 is refused before the result of call 1 arrives. Reading must go on after the
      // refusal, or call 1 would be left without its result.
      yield* [call('1'), call('2'), limit('2'), result('1', 'done'), { type: 'finish-step' }, finish]
    })
    await chat.run()
    expect(chat.last.finishReason).toBe('tool-call-paused')
    expect(states(chat.last)).toEqual(['result', 'paused'])
    // The run's entry is still there in the phase `paused`, whereas a finished reply leaves none.
    expect(chat.runtime.get('chat', 'reply')?.phase).toBe('paused')
  })

  test('after a stop no call waits for the user', async () => {
    const chat = createChat(async function* () {
      yield* [call('1'), call('2'), limit('2')]
      chat.stop()
      await never
    })
    await chat.run()
    // Call 1 was still running and call 2 was refused. After a stop both count as failed, so no
    // question to the user is left open.
    expect(states(chat.last)).toEqual(['error', 'error'])
  })

  test('tools are counted, and the reply asks the user at the limit', async () => {
    const chat = createChat(async function* ({ tools }) {
      const execute = tools?.look?.execute as (input: unknown, options: object) => Promise<string>
      // Calls 1 to 25 get their results. The execution of call 26 throws, which ends the script in
      // the middle of the loop.
      for (let count = 1; count <= 26; count++) {
        const toolCallId = String(count)
        // The call is told before it runs, so that call 26 stands on the reply and can be shown as
        // paused.
        yield call(toolCallId)
        yield result(toolCallId, await execute({}, { toolCallId }))
      }
    })
    chat.prepared.tools = { look: { execute: async () => 'seen' } as any }
    await chat.run()
    expect(states(chat.last)).toEqual([...Array(25).fill('result'), 'paused'])
  })

  test('a large result never takes the place of an earlier one', async () => {
    const chat = createChat(async function* () {
      // Three letters repeated 20,000 times make 60,000 characters, enough for the result to be
      // kept as a blob and not on the message.
      yield* [call('1'), result('1', 'new'.repeat(20_000)), finish]
    })
    // Takes the key of the same chat and call id in advance; the new result has to go under
    // another one.
    chat.blobs.set('tool-result:chat:1', 'old')
    await chat.run()
    const key = (chat.last.contentParts[0] as MessageToolCallPart).resultStorageKey!
    expect(chat.blobs.get(key)).toHaveLength(60_000)
    expect(chat.blobs.get('tool-result:chat:1')).toBe('old')
  })
})

describe('checkpoints', () => {
  beforeEach(() => {
    vi.useFakeTimers()
    // Vitest runs a function returned from `beforeEach` as the cleanup after each test.
    return () => void vi.useRealTimers()
  })

  test('a growing reply is stored every two seconds, also when the model falls silent, and each tool call at once', async () => {
    const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds))
    // On the fake clock A comes at 0 ms, B at 1900 and the tool call at 11,900, with C right after
    // it.
    const chat = createChat(async function* () {
      yield text('A')
      await pause(1900)
      yield text('B')
      await pause(10_000)
      yield { type: 'tool-call', toolCallId: '1', toolName: 'look', input: {} }
      yield text('C')
      await never
    })
    // Not awaited, since the script hangs at its end and the run never finishes.
    void chat.run()
    const storedAfter = async (milliseconds: number) => {
      await vi.advanceTimersByTimeAsync(milliseconds)
      // Leaves out the opening write and gives the number of parts in each later one.
      return chat.stored.slice(1).map(message => message.contentParts.length)
    }
    expect(await storedAfter(1950)).toEqual([])
    // At 2050 ms one write has been made. A and B are joined in one text, hence one part.
    expect(await storedAfter(100)).toEqual([1])
    // At 11,050 ms there is still one write, since nothing new has come in the silence.
    expect(await storedAfter(9000)).toEqual([1])
    // By 12,050 ms the tool call has been written without waiting for the two seconds; C follows
    // by 14,050 ms.
    expect(await storedAfter(1000)).toEqual([1, 2])
    expect(await storedAfter(2000)).toEqual([1, 2, 3])
  })
})
