// What a reply becomes of what its model sends, and of what happens on the way.
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { ApiError } from '../../shared/errors/errors'
import type { ChatCallOptions } from '../../shared/models/call/model-call'
import { createMessage, type Message } from '../../shared/session/message'
import type { SessionSettings } from '../../shared/settings/session-settings'
import { sessionActivityStore } from '../engine/actions/session-activity'
import { currentGenerationService } from '../engine/replies/run/current-service'
import { _generateWithoutSessionLock } from '../engine/replies/run/generate-unlocked'
import { stopAllMessageGenerations } from '../engine/replies/stop/stop-replies'
import { flushStreamingCache } from '../engine/replies/store/streaming-persistence'
import { getHasCompletedFirstSuccessfulChat } from '../engine/sessions/first-successful-chat'
import { currentModelFactory } from '../models/dependencies/create-model'
import { finish, type PlainChat, startPlainChat, text } from './test-plain-chat'

let chat: PlainChat
let speak: (call: ChatCallOptions) => AsyncIterable<object>

const begin = async (settings?: SessionSettings) => {
  chat = await startPlainChat(call => speak(call), settings)
}
beforeEach(async () => {
  localStorage.clear()
  speak = async function* () {
    yield* [text('Hel'), text('lo'), finish]
  }
  await begin()
})
afterEach(() => chat.end())

const stop = () => stopAllMessageGenerations(chat.sessionId)
const never = new Promise<never>(() => {})

test('a reply tells what it took, and counts as news where nobody has seen it', async () => {
  localStorage.setItem('parlane:first-successful-chat:v1', '0')
  await chat.send()
  expect(await chat.readReply()).toMatchObject({
    generating: false,
    contentParts: [{ type: 'text', text: 'Hello' }],
    finishReason: 'stop',
    usage: { totalTokens: 3 },
    firstTokenLatency: expect.any(Number),
    status: [],
  })
  expect(await getHasCompletedFirstSuccessfulChat()).toBe(true)
  expect(sessionActivityStore.getState().unreadCompletedSessionIds).toHaveProperty(chat.sessionId)
  expect(chat.application.generationRuntime.get(chat.sessionId)).toBeUndefined()
})

test('a reply that goes on after a pause counts what it took before', async () => {
  await chat.send()
  const reply = (await chat.readReply())!
  const usage = { inputTokens: 10, outputTokens: 20, totalTokens: 30, cachedInputTokens: 5 }
  const paused = { ...reply, usage, generationDuration: 60_000 }
  await _generateWithoutSessionLock(chat.sessionId, paused, { appendToMessage: true })
  const resumed = (await chat.readReply())!
  expect(resumed.usage).toMatchObject({ inputTokens: 11, outputTokens: 22, totalTokens: 33, cachedInputTokens: 5 })
  expect(resumed.generationDuration).toBeGreaterThanOrEqual(60_000)
  await _generateWithoutSessionLock(chat.sessionId, resumed)
  expect((await chat.readReply())?.usage).toMatchObject({ totalTokens: 3 })
})

test('a step begins when the chat holds what the last one has brought, and whether others have had a say', async () => {
  speak = async function* ({ prepareStep }) {
    flushStreamingCache(chat.sessionId) // as tools do before they ask
    expect((await chat.readReply())?.isToldByOthers).toBe(true)
    let hasBegun = false
    const next = Promise.resolve(prepareStep?.({ stepNumber: 1, messages: [] } as never)).then(() => {
      hasBegun = true
    })
    yield text('Read')
    await new Promise(resolve => setTimeout(resolve, 20))
    expect(hasBegun).toBe(false)
    yield { type: 'finish-step' }
    await next
    yield finish
  }
  await chat.send('Hi', { files: [{ id: 'f', name: 'a.pdf', fileType: '' }] })
  expect(await chat.readReply()).toMatchObject({ error: undefined, contentParts: [{ text: 'Read' }] })
})

test('others have had a say in a reply when the model has searched the web by itself', async () => {
  speak = async function* () {
    yield* [text('Read'), { type: 'source', sourceType: 'url', id: '1', url: 'a' }, finish]
  }
  await chat.send()
  expect((await chat.readReply())?.isToldByOthers).toBe(true)
})

describe('a stop', () => {
  test('ends the reply at once with what had arrived, even if the model does not react', async () => {
    speak = async function* () {
      yield { type: 'reasoning-delta', text: 'Hm' }
      void stop()
      await never
    }
    await chat.send()
    const reply = await chat.readReply()
    expect(reply).toMatchObject({ generating: false, finishReason: 'canceled', contentParts: [{ text: 'Hm' }] })
    expect(reply?.contentParts[0]).toHaveProperty('duration')
  })

  test('that came before the run keeps the model from being asked', async () => {
    speak = () => expect.fail('asked')
    const reply: Message = { ...createMessage('assistant'), generating: true }
    for (const message of [createMessage('user', 'Hi'), reply]) {
      await chat.application.sessions.insertMessage(chat.sessionId, message)
    }
    chat.application.generationRuntime.requestAbort(chat.sessionId, reply.id, 1)
    await _generateWithoutSessionLock(chat.sessionId, reply)
    expect((await chat.readReply())?.role).toBe('user')
  })

  test('leaves a stream that the next run waits for', async () => {
    const events: string[] = []
    let close = () => {}
    const closed = new Promise<void>(resolve => {
      close = resolve
    })
    speak = async function* () {
      events.push('asked')
      try {
        yield text('A')
        if (events.length === 1) void stop()
        yield text('B')
      } finally {
        await closed
        events.push('closed')
      }
    }
    await chat.send()
    const next = chat.send('Again')
    await expect.poll(async () => (await chat.readReply())?.model).toBeDefined() // It has begun.
    await new Promise(resolve => setTimeout(resolve, 50))
    expect(events).toEqual(['asked'])
    close()
    await next
    expect(events).toEqual(['asked', 'closed', 'asked', 'closed'])
  })
})

describe('a failure', () => {
  const fail = () => Promise.reject(new ApiError('gone wrong'))
  test.each<[string, string[], () => void]>([
    [
      'in mid-reply',
      ['A'],
      () => {
        speak = async function* () {
          yield text('A')
          await fail()
        }
      },
    ],
    [
      'after the last word',
      ['Hello'],
      () => {
        chat.model.normalizeCompletedResponse = () => {
          throw new ApiError('gone wrong')
        }
      },
    ],
    [
      'while it is prepared',
      [],
      () => {
        currentGenerationService.dependencies.preparation.prepare = fail
      },
    ],
    [
      'while the model is chosen',
      [],
      () => {
        const { createModel } = currentModelFactory
        // The first is made to see whether there is one at all.
        vi.mocked(createModel)
          .mockResolvedValueOnce(chat.model as never)
          .mockImplementationOnce(fail)
      },
    ],
  ])('%s is told on the reply, and what had arrived stays', async (_, arrived, breakIt) => {
    breakIt()
    await chat.send()
    const reply = await chat.readReply()
    expect(reply).toMatchObject({ generating: false, error: expect.stringContaining('gone wrong') })
    expect(reply?.contentParts).toEqual(arrived.map(words => ({ type: 'text', text: words })))
  })
})

describe('where the mode of a chat is open, a model is asked whether its first message calls for an agent', () => {
  beforeEach(async () => {
    chat.end()
    await begin({ agentMode: { value: 'auto', locked: false, lockReason: null } })
    chat.model.isSupportToolUse = () => true
  })
  const decide = (answer: () => string | Promise<string>) => {
    const asked = vi.fn(async () => ({ contentParts: [{ type: 'text', text: await answer() }] }))
    chat.model.chat = asked
    return asked
  }
  const readMode = async () => (await chat.application.sessions.getSession(chat.sessionId))?.settings?.agentMode?.value

  test('a suggestion stands in place of the answer', async () => {
    speak = () => expect.fail('answered')
    decide(() => 'Sure.\n{"suggest": true, "reason": "needs files"}')
    await chat.send()
    expect(await chat.readReply()).toMatchObject({
      generating: false,
      contentParts: [{ type: 'agent-mode-suggestion', reason: 'needs files' }],
      finishReason: 'agent-mode-suggested',
    })
    expect(await readMode()).toBe('auto')
  })

  test.each<[string, () => string]>([
    ['that is no decision', () => '{"suggest": "yes"}'],
    ['that failed', () => expect.fail('no connection')],
  ])('an answer %s suggests nothing, and the chat is a plain one from now on', async (_, answer) => {
    decide(answer)
    await chat.send()
    expect((await chat.readReply())?.contentParts).toEqual([{ type: 'text', text: 'Hello' }])
    await expect.poll(readMode).toBe('off')
  })

  test.each([
    ['after people have declined', { operationType: 'send_message', skipAgentModeSuggestion: true }],
    ['for an answer that is written anew', { operationType: 'regenerate' }],
  ] as const)('nobody is asked %s', async (_, options) => {
    const asked = decide(() => '{"suggest": false}')
    await chat.send()
    expect(asked).toHaveBeenCalledOnce()
    await chat.application.sessions.updateSession(chat.sessionId, ({ settings }) => ({
      settings: { ...settings, agentMode: { value: 'auto', locked: false, lockReason: null } },
    }))
    await _generateWithoutSessionLock(chat.sessionId, (await chat.readReply())!, options)
    expect(asked).toHaveBeenCalledOnce()
  })

  test('a stop does not wait for the decision', async () => {
    speak = () => expect.fail('answered')
    decide(() => {
      void stop()
      return never
    })
    await chat.send()
    expect((await chat.readReply())?.role).toBe('user')
  })
})

test('a growing reply is stored every two seconds, also when the model falls silent, and each tool call at once', async () => {
  const pieces: object[] = []
  let proceed = () => {}
  speak = async function* () {
    for (;;) {
      yield* pieces.splice(0)
      await new Promise<void>(resolve => {
        proceed = resolve
      })
    }
  }
  const say = (piece: object) => {
    pieces.push(piece)
    proceed()
  }
  const sending = chat.send()
  await expect.poll(() => proceed.name).toBe('')
  const write = vi.spyOn(chat.application.sessions, 'updateMessage').mockResolvedValue(undefined as never)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  try {
    const storedAfter = async (milliseconds: number) => {
      await vi.advanceTimersByTimeAsync(milliseconds)
      return write.mock.calls.map(([, , message]) => (message as Message).contentParts.length)
    }
    say(text('A'))
    expect(await storedAfter(2000)).toEqual([1])
    say({ type: 'reasoning-delta', text: 'B' })
    expect(await storedAfter(1000)).toEqual([1])
    expect(await storedAfter(1000)).toEqual([1, 2])
    expect(await storedAfter(10_000)).toEqual([1, 2])
    say({ type: 'tool-call', toolCallId: '1', toolName: 'look', input: {} })
    expect(await storedAfter(0)).toEqual([1, 2, 3])
  } finally {
    vi.useRealTimers()
    write.mockRestore()
  }
  await stop()
  await sending
})
