// Replies through the program's own services and real storage, with a model that says what the test scripts.
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { ChatCallOptions } from '../../shared/models/call/model-call'
import { createMessage, type Message, type MessageContentPart } from '../../shared/session/message'
import type { Session } from '../../shared/session/session'
import { getMessageText } from '../core/session/message-text'
import { clear, copyAndSwitchSession } from '../engine/actions/session-list'
import {
  editThread,
  moveThreadToConversations,
  removeThread,
  startNewThread,
  switchThread,
} from '../engine/actions/threads'
import { switchFork, switchForkTo } from '../engine/conversation/branches'
import { removeMessage } from '../engine/conversation/remove-message'
import { currentGenerationService } from '../engine/replies/run/current-service'
import { _generateWithoutSessionLock } from '../engine/replies/run/generate-unlocked'
import { stopAllMessageGenerations, stopMessageGeneration } from '../engine/replies/stop/stop-replies'
import { writeRunningReplies } from '../engine/replies/store/streaming-persistence'
import { generateMore, regenerateInNewFork } from '../engine/sending/regenerate'
import { saveAndResendMessage } from '../engine/sending/save-and-resend'
import { submitNewUserMessage } from '../engine/sending/send-message'
import { recoverSessionOnLoad } from '../engine/sessions/recover-session'
import { currentModelFactory } from '../models/dependencies/create-model'
import type { RendererApplication } from '../platform/application'
import { uiStore } from '../platform/ui-state/ui-store'
import { registerSessionUiEffects } from './session-effects'
import { finish, type PlainChat, startPlainChat, text } from './test-plain-chat'

let application: RendererApplication
let chat: PlainChat
let sessionId: string
let speak: (call: ChatCallOptions) => AsyncIterable<object>

beforeEach(async () => {
  chat = await startPlainChat(call => speak(call))
  application = chat.application
  sessionId = chat.sessionId
  speak = async function* () {
    yield* [text('Hello'), text(' there'), finish]
  }
})

afterEach(() => chat.end())

const send = (words = 'Hi') =>
  submitNewUserMessage(sessionId, { newUserMsg: createMessage('user', words), needGenerating: true })
const readStored = async () => (await application.sessions.repository.getSession(sessionId))!
const readShown = async () => (await application.sessionQueryBridge.getSession(sessionId))!.messages
const describeAll = (messages: readonly Message[]) =>
  messages.map(message => `${message.role[0]}:${getMessageText(message)}${message.generating ? '…' : ''}`)

test('a message is sent and answered', async () => {
  await send()
  expect(describeAll(await readShown())).toEqual(['u:Hi', 'a:Hello there'])
  expect(describeAll((await readStored()).messages)).toEqual(['u:Hi', 'a:Hello there'])
})

describe('at every step of a reply', () => {
  /** Runs a send and acts when the given number of steps has begun; false when the reply had fewer. */
  async function sendAndActAt(step: number, act: () => unknown, isFailure = false): Promise<boolean> {
    let count = 0
    const restore: (() => void)[] = []
    const countCalls = (owner: object) => {
      for (const name of listMethods(owner)) {
        const method = Reflect.get(owner, name)
        const counted = (...args: unknown[]) => {
          if (++count === step) act()
          return method.apply(owner, args)
        }
        const isOwn = Object.hasOwn(owner, name)
        Reflect.set(owner, name, counted)
        restore.push(() => (isOwn ? Reflect.set(owner, name, method) : Reflect.deleteProperty(owner, name)))
      }
    }
    const { sessions, sessionQueryBridge } = application
    for (const owner of [sessions.repository, currentGenerationService.dependencies.preparation, chat.model]) {
      countCalls(owner)
    }
    // What only changes memory can't fail.
    if (!isFailure) countCalls(sessionQueryBridge)
    speak = async function* () {
      for (const part of [text('A'), text('B'), text('C'), finish]) {
        if (++count === step) act()
        yield part
        await new Promise(resolve => setTimeout(resolve))
      }
    }
    try {
      await send().catch(() => {})
    } finally {
      for (const undo of restore) undo()
    }
    return count >= step
  }

  /** Its own, or those of its class. */
  function listMethods(owner: object): string[] {
    const prototype = Object.getPrototypeOf(owner)
    const names = Object.getOwnPropertyNames(prototype === Object.prototype ? owner : prototype)
    return names.filter(name => name !== 'constructor' && typeof Reflect.get(owner, name) === 'function')
  }

  async function expectUsable() {
    const messages = await readShown()
    expect(messages.filter(({ generating }) => generating)).toEqual([])
    // What could not be stored at once is stored soon.
    await expect.poll(async () => (await readStored()).messages.filter(({ generating }) => generating)).toEqual([])
    speak = async function* () {
      yield* [text('Still here'), finish]
    }
    await send('Again')
    expect(describeAll(await readShown()).slice(-2)).toEqual(['u:Again', 'a:Still here'])
  }

  test.each<[string, () => unknown, boolean?]>([
    ['the chat is stopped', () => stopAllMessageGenerations(sessionId)],
    [
      'the reply is stopped',
      async () => {
        const reply = (await readShown()).find(({ generating }) => generating)
        if (reply) await stopMessageGeneration(sessionId, reply.id)
      },
    ],
    [
      'it fails',
      () => {
        throw new Error('broken')
      },
      true,
    ],
  ])('%s, and the chat goes on', async (_, act, isFailure) => {
    for (let step = 1; ; step++) {
      let acting: unknown
      const isReached = await sendAndActAt(step, () => (acting = act()), isFailure)
      await acting
      await expectUsable()
      if (!isReached) return expect(step).toBeGreaterThan(15)
    }
  })

  test('the program ends, and finds the chat with what had arrived', async () => {
    for (let step = 1; ; step++) {
      let found: Promise<string[]> | undefined
      const isReached = await sendAndActAt(step, () => {
        found = readStored().then(session => {
          const { messages } = recoverSessionOnLoad(session, () => false)
          expect(messages.filter(({ generating }) => generating)).toEqual([])
          return describeAll(messages)
        })
      })
      if (!isReached) return
      // The first steps come before the message.
      expect((await found)!.at(-1) ?? '').toMatch(/^(|u:Hi|a:A?B?C?|a:Still here)$/)
      await expectUsable()
    }
  })
})

test('a reply is written anew beside the old one, and an edit sent again beside what followed it', async () => {
  await send()
  const [question, reply] = await readShown()
  speak = async function* () {
    yield* [text('Second'), finish]
  }
  await regenerateInNewFork(sessionId, reply!)
  expect(describeAll(await readShown())).toEqual(['u:Hi', 'a:Second'])
  await switchFork(sessionId, question!.id, 'next')
  expect(describeAll(await readShown())).toEqual(['u:Hi', 'a:Hello there'])

  await send('More')
  const more = (await readShown())[2]!
  await saveAndResendMessage(sessionId, { ...more, contentParts: [{ type: 'text', text: 'Less' }] })
  expect(describeAll(await readShown())).toEqual(['u:Hi', 'a:Hello there', 'u:Less', 'a:Second'])
  expect(describeAll((await readStored()).messages)).toEqual(['u:Hi', 'a:Hello there', 'u:Less', 'a:Second'])
})

describe('in a chat with branches', () => {
  let question: Message

  /** "Hi" has two answers, the second of which is shown and goes on with "More". */
  beforeEach(async () => {
    const answers = ['One', 'Two', 'Sure', 'New']
    speak = async function* () {
      yield* [text(answers.shift() ?? ''), finish]
    }
    await send()
    question = (await readShown())[0]!
    await regenerateInNewFork(sessionId, (await readShown())[1]!)
    await send('More')
  })

  const readBranches = async () => {
    const { messages, messageForksHash } = await readStored()
    const { lists, position } = messageForksHash![question.id]!
    const branches = lists.map((list, index) => (index === position ? messages.slice(1) : list.messages))
    return branches.map(branch => describeAll(branch).join(' '))
  }

  const edited: MessageContentPart[] = [{ type: 'text', text: 'Less' }]
  const clicks: [string, (shown: Message[]) => Promise<void>, string[]][] = [
    ['a message is answered where it was sent', () => send('Why?'), ['a:One', 'a:Two u:More a:Sure u:Why? a:New']],
    [
      'a reply written anew stands beside the old one',
      ([, reply]) => regenerateInNewFork(sessionId, reply!),
      ['a:One', 'a:Two u:More a:Sure', 'a:New'],
    ],
    [
      'an edited question is answered below itself',
      shown => saveAndResendMessage(sessionId, { ...shown[2]!, contentParts: edited }),
      ['a:One', 'a:Two u:Less a:New'],
    ],
    [
      'one more reply stands where it was asked for',
      shown => generateMore(sessionId, shown[2]!.id),
      ['a:One', 'a:Two u:More a:New a:Sure'],
    ],
  ]
  test.each(clicks)('%s, and the model is asked after one write', async (_, act, branches) => {
    const writes = vi.spyOn(application.sessions.repository, 'setSession')
    let writesBefore: number | undefined
    speak = async function* () {
      writesBefore = writes.mock.calls.length
      yield* [text('New'), finish]
    }
    await act(await readShown())
    expect(writesBefore).toBe(1)
    expect(await readBranches()).toEqual(branches)
  })

  test.each(clicks)('%s while people turn to another branch', async (_, act, branches) => {
    const shown = await readShown()
    let switching: Promise<void> | undefined
    const unsubscribe = application.sessionEvents.subscribe(() => {
      switching ??= switchFork(sessionId, question.id, 'next')
    })
    await act(shown)
    await switching
    unsubscribe()
    expect(await readBranches()).toEqual(branches)
  })

  test('a reply that has just gone from the chat, but not yet from the screen, is kept when it is written anew', async () => {
    const [, reply] = await readShown()
    const switching = switchForkTo(sessionId, question.id, 0)
    await regenerateInNewFork(sessionId, reply!)
    await switching
    expect(await readBranches()).toEqual(['a:One', 'a:Two u:More a:Sure', 'a:New'])
  })
})

test('replies run beside each other, and one stop ends them all', async () => {
  await send()
  const [question] = await readShown()
  speak = speakUntilStopped
  const running = [generateMore(sessionId, question!.id), generateMore(sessionId, question!.id)]
  await expect.poll(async () => describeAll(await readShown()).filter(line => line === 'a:Endless…').length).toBe(2)
  await stopAllMessageGenerations(sessionId)
  await Promise.all(running)
  expect(describeAll(await readShown())).toEqual(['u:Hi', 'a:Endless', 'a:Endless', 'a:Hello there'])
})

test.each([
  ['a stop of the chat', () => stopAllMessageGenerations(sessionId)],
  ['a stop of the reply', async () => stopMessageGeneration(sessionId, (await readShown()).at(-1)!.id)],
  ['the closing window', async () => writeRunningReplies()],
])('%s keeps the very last word', async (_, end) => {
  let ending: Promise<Message[]> | undefined
  speak = async function* () {
    yield* [text('Well'), text(' then')]
    ending = end().then(async () => (await readStored()).messages)
    await ending
  }
  await send()
  expect(describeAll((await ending)!).at(-1)).toMatch(/^a:Well then…?$/)
})

async function* speakUntilStopped({ signal }: ChatCallOptions) {
  yield text('Endless')
  await new Promise(stop => signal?.addEventListener('abort', stop))
}

async function beginEndlessReply() {
  speak = speakUntilStopped
  const sending = send()
  await expect.poll(async () => describeAll(await readShown()).at(-1)).toBe('a:Endless…')
  return { reply: (await readShown()).at(-1)!, sending }
}

describe('when nothing can be stored', () => {
  const breakStorage = () =>
    vi.spyOn(application.sessions.repository, 'setSession').mockRejectedValue(new Error('The disk is full'))

  test.each([
    ['stopped again', () => stopAllMessageGenerations(sessionId)],
    ['deleted', async (replyId: string) => removeMessage(sessionId, replyId)],
    ['left as it is', async () => {}],
  ])('a stop fails, and once its reply is %s the chat goes on', async (_, settle) => {
    const { reply, sending } = await beginEndlessReply()
    const storage = breakStorage()
    await expect(stopAllMessageGenerations(sessionId)).rejects.toThrow('Failed to persist')
    await sending.catch(() => {})
    storage.mockRestore()
    await settle(reply.id)

    speak = async function* () {
      yield* [text('Hello'), finish]
    }
    await send('Again')
    const shown = describeAll(await readShown())
    expect(shown.slice(-2)).toEqual(['u:Again', 'a:Hello'])
    expect(describeAll((await readStored()).messages)).toEqual(shown)
    await regenerateInNewFork(sessionId, (await readShown()).at(-1)!)
    expect(describeAll(await readShown())).toEqual(shown)
  })

  test('a stop before the first word fails, and leaves a chat that can be written on', async () => {
    let asked = false
    speak = async function* ({ signal }) {
      asked = true
      await new Promise(stop => signal?.addEventListener('abort', stop))
      yield finish
    }
    const sending = send()
    await expect.poll(() => asked).toBe(true)
    const storage = breakStorage()
    await expect(stopAllMessageGenerations(sessionId)).rejects.toThrow('Failed to persist')
    await sending.catch(() => {})
    expect(describeAll(await readShown())).toEqual(['u:Hi'])
    storage.mockRestore()

    speak = async function* () {
      yield* [text('Hello'), finish]
    }
    await send('Again')
    expect(describeAll((await readStored()).messages)).toEqual(['u:Hi', 'u:Again', 'a:Hello'])
  })

  test('the end of a reply stays on the screen, and is stored with the next message', async () => {
    let storage: ReturnType<typeof breakStorage> | undefined
    speak = async function* () {
      yield text('Hello')
      storage = breakStorage()
      yield* [text(' there'), finish]
    }
    await expect(send()).rejects.toThrow()
    expect(describeAll(await readShown())).toEqual(['u:Hi', 'a:Hello there'])
    storage?.mockRestore()

    speak = async function* () {
      yield* [text('Well'), finish]
    }
    await send('Again')
    expect(describeAll(await readShown())).toEqual(['u:Hi', 'a:Hello there', 'u:Again', 'a:Well'])
    expect(describeAll((await readStored()).messages)).toEqual(['u:Hi', 'a:Hello there', 'u:Again', 'a:Well'])
  })

  test('a reply without a model keeps nobody from writing on', async () => {
    let storage: ReturnType<typeof breakStorage> | undefined
    vi.mocked(currentModelFactory.createModel).mockImplementationOnce(async () => {
      storage = breakStorage()
      throw new Error('No such model')
    })
    await expect(send()).rejects.toThrow('full')
    storage?.mockRestore()
    await send('Again')
    expect(describeAll((await readStored()).messages).slice(-2)).toEqual(['u:Again', 'a:Hello there'])
  })

  test('a message stays in the input box, and an edit can be copied', async () => {
    await send()
    const [question] = await readShown()
    const storage = breakStorage()
    const onUserMessageReady = vi.fn()
    const newUserMsg = createMessage('user', 'Lost?')
    const sending = submitNewUserMessage(sessionId, { newUserMsg, needGenerating: true, onUserMessageReady })
    await expect(sending).rejects.toThrow()
    expect(onUserMessageReady).not.toHaveBeenCalled()

    const copy = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
    await saveAndResendMessage(sessionId, { ...question!, contentParts: [{ type: 'text', text: 'Edited' }] })
    uiStore.getState().toasts.at(-1)?.action?.onClick?.()
    expect(copy).toHaveBeenCalledWith('Edited')
    storage.mockRestore()
  })
})

test('a reply that is stopped before its first word leaves no trace', async () => {
  const reply: Message = { ...createMessage('assistant'), generating: true }
  await application.sessions.insertMessage(sessionId, createMessage('user', 'Hi'))
  await application.sessions.insertMessage(sessionId, reply)
  await _generateWithoutSessionLock(sessionId, reply, { externalAbortSignal: AbortSignal.abort() })
  expect(describeAll((await readStored()).messages)).toEqual(['u:Hi'])
})

test('a reply was left behind when nobody writes it, whatever the clock said', async () => {
  const { sending } = await beginEndlessReply()
  const left: Message = { ...createMessage('assistant', 'Half'), generating: true, timestamp: Date.now() + 1e9 }
  await application.sessions.insertMessage(sessionId, left)
  application.sessionQueryBridge.discardSessionCache(sessionId)
  expect((await readShown()).slice(1).map(({ generating }) => generating)).toEqual([true, false])
  await stopAllMessageGenerations(sessionId)
  await sending
})

test('a reply ends with its message, and leaves no trace', async () => {
  const { reply, sending } = await beginEndlessReply()
  await removeMessage(sessionId, reply.id)
  await sending
  expect(describeAll((await readStored()).messages)).toEqual(['u:Hi'])
})

describe('while a reply is written', () => {
  const describeThreads = ({ messages, threads = [] }: Session) =>
    [...threads.map(thread => thread.messages), messages].map(list => describeAll(list).join(' '))
  const instructions = 's:You are a helpful assistant.'

  test.each<[string, () => Promise<unknown>, string[]]>([
    ['a new thread is begun', () => startNewThread(sessionId), ['u:Hi a:Endless', instructions]],
    [
      'a new thread is begun and given up',
      async () => {
        const undo = await startNewThread(sessionId)
        expect(await undo?.()).toBe(true)
      },
      ['u:Hi a:Endless'],
    ],
    ['another thread is taken up', () => switchThread(sessionId, 'earlier'), ['u:Hi a:Endless', 'u:Before']],
    ['its thread is deleted', () => removeThread(sessionId, sessionId), ['u:Before']],
    ['another thread is deleted', () => removeThread(sessionId, 'earlier'), ['u:Hi a:Endless…']],
    [
      'its thread gets a name',
      () => editThread(sessionId, sessionId, { name: 'Now' }),
      ['u:Before', 'u:Hi a:Endless…'],
    ],
    ['its thread becomes a chat', () => moveThreadToConversations(sessionId, sessionId), ['u:Before']],
    ['the chat is cleared', () => clear(sessionId), ['']],
    ['the chat is copied', () => copyAndSwitchSession(sessionId), ['u:Before', 'u:Hi a:Endless…']],
  ])('%s', async (name, act, expected) => {
    const isAlone = name.startsWith('a new thread')
    const earlier = { id: 'earlier', name: 'Earlier', createdAt: 0, messages: [createMessage('user', 'Before')] }
    await application.sessions.updateSessionWithMessages(sessionId, { threads: isAlone ? undefined : [earlier] })
    const { sending } = await beginEndlessReply()
    await act()
    const runs = application.generationRuntime.list(sessionId).length
    if (runs === 0) await sending
    expect(describeThreads((await application.sessionQueryBridge.getSession(sessionId))!)).toEqual(expected)
    expect(runs).toBe(expected.some(list => list.endsWith('…')) ? 1 : 0)

    // Whatever was made of it, people can go on.
    await stopAllMessageGenerations(sessionId)
    await sending
    speak = async function* () {
      yield* [text('Well'), finish]
    }
    await send('Again')
    expect(describeThreads(await readStored()).at(-1)).toMatch(/u:Again a:Well$/)
    for (const { id } of await application.sessions.listAllSessionsMeta()) {
      const chat = await application.sessions.repository.getSession(id)
      expect(chat && describeThreads(chat).join()).not.toContain('…')
    }
  })
})

test('a reply ends with its chat, which does not come back', async () => {
  const stopEffects = registerSessionUiEffects(application)
  const { sending } = await beginEndlessReply()
  await application.sessions.deleteSession(sessionId)
  await sending
  stopEffects()
  expect(await application.sessions.repository.getSession(sessionId)).toBeNull()
})
