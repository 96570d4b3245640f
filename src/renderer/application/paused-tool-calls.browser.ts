// What people decide on tool calls that wait for them.
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createMessage, type Message, type MessageToolCallPart } from '../../shared/session/message'
import { stopAllMessageGenerations } from '../engine/replies/stop/stop-replies'
import { submitNewUserMessage } from '../engine/sending/send-message'
import {
  continuePausedToolCall,
  disableToolCallLimitPauseAndContinue,
  retryFromLastToolCallAfterApiError,
  stopPausedToolCall,
} from '../engine/sending/settle-tool-calls'
import { platform } from '../platform/desktop/platform'
import { storage } from '../platform/storage'
import { startWorkChat, type WorkChat } from './test-work-chat'

let chat: WorkChat
// Each test gets a chat of its own, so the tools and answers that a test sets on it do not reach
// the next one.
beforeEach(async () => {
  chat = await startWorkChat()
})
afterEach(() => chat.end())

const send = (text: string) =>
  submitNewUserMessage(chat.sessionId, { newUserMsg: createMessage('user', text), needGenerating: true })
/**
 * Reads the chat afresh on each call, because a reply that was read before a decision does not
 * show what the decision changed.
 */
const readReply = async () => (await chat.readShown()).at(-1)!
const readCalls = async () => (await readReply()).contentParts.filter(part => part.type === 'tool-call')
/**
 * Gives the last message as one line: each call with its id and state in brackets, then the text,
 * then the finish reason in parentheses. A reply that is still being made ends in "…" instead.
 */
const describeReply = async () => (await chat.describe()).at(-1)

/** Runs what the user has allowed, and asks for everything else. */
const ask =
  (name: string, details: object) =>
  (_: unknown, { toolCallId, approved }: { toolCallId: string; approved?: boolean }) => {
    // What is thrown is a plain object and no Error, so its name is all that tells the engine
    // which kind of approval is needed. The first run comes without approved and ends here; after
    // a yes the tool is run again with approved set, and call a returns "a done".
    if (!approved) throw { name, toolCallId, ...details }
    return `${toolCallId} done`
  }
const askForCommand = ask('UserExecApprovalPausedError', { command: 'ls' })

/** The model calls these first, and then says what it has heard. */
function call(...calls: { call: string; id: string }[]) {
  // With a single entry in asked only the user has spoken, so the calls go out. Later the last
  // entry is repeated without its first three characters, which makes the text show exactly which
  // results reached the model.
  chat.answer = asked => (asked.length === 1 ? calls : `Heard ${asked.at(-1)?.slice(3)}`)
}
/**
 * Looks up the id of the last reply at the moment of the decision, then decides on one call in it.
 * The other decisions fit the same type, so tests can pass any of them.
 */
const decide = (decision: typeof stopPausedToolCall, id = 'a') =>
  readReply().then(({ id: messageId }) => decision(chat.sessionId, messageId, id))

test('an allowed call runs, and the reply goes on', async () => {
  chat.tools.run = askForCommand
  call({ call: 'run', id: 'a' })
  await send('Go')
  expect(await describeReply()).toBe('a: [a paused] (tool-call-paused)')
  // Two clicks at the same moment must count as one: the call has one result, and the model
  // answers once.
  await Promise.all([decide(continuePausedToolCall), decide(continuePausedToolCall)])
  expect(await describeReply()).toBe('a: [a result] Heard a="a done"')
  // A finished reply leaves no entry in the runtime, whereas one that waits for people stays there
  // in the phase "paused", as the next test shows.
  expect(chat.application.generationRuntime.get(chat.sessionId)).toBeUndefined()
})

test('of two calls each has its own decision', async () => {
  chat.tools.run = askForCommand
  call({ call: 'run', id: 'a' }, { call: 'run', id: 'b' })
  await send('Go')
  await decide(continuePausedToolCall)
  // The model is not asked while b is undecided, since it has to hear the results of both calls
  // together.
  expect(await describeReply()).toBe('a: [a result] [b paused] (tool-call-paused)')
  expect(chat.application.generationRuntime.get(chat.sessionId)?.phase).toBe('paused')
  await decide(continuePausedToolCall, 'b')
  expect(await describeReply()).toMatch(/^a: \[a result\] \[b result\] Heard /)
})

// Each row holds the name of the thrown error, the details it carries, and the result that the
// denied call must end with. The wording of the result depends on the kind of approval.
test.each([
  ['UserExecApprovalPausedError', { command: 'ls' }, { stderr: 'Command denied by user.', exitCode: null }],
  [
    'CommandEscalationApprovalPausedError',
    { command: 'ls', retryOf: '0', justification: '', workdir: '' },
    { stderr: 'Command denied by user.' },
  ],
  ['FileMutationApprovalPausedError', { title: '', preview: '' }, { error: 'File mutation denied by user.' }],
  ['AppActionApprovalPausedError', { action: '', title: '', preview: '' }, { error: 'Parlane action denied by user.' }],
])('after a denial the model answers (%s)', async (name, details, result) => {
  chat.tools.run = ask(name, details)
  call({ call: 'run', id: 'a' }, { call: 'run', id: 'b' })
  await send('Go')
  // Only a is denied, yet b must not be left waiting: it ends as well, with a general message in
  // place of the one for its kind. Then the model hears both errors and answers.
  await decide(stopPausedToolCall)
  expect(await describeReply()).toMatch(/^a: \[a error\] \[b error\] Heard /)
  const [denied, other] = (await readCalls()) as [MessageToolCallPart, MessageToolCallPart]
  expect(denied.result).toMatchObject(result)
  expect(other.result).toEqual({ error: 'Approval denied by user.' })
})

test('a decision on a command is counted, and names neither the command nor services of the user', async () => {
  const events = vi.spyOn(platform, 'trackingEvent').mockResolvedValue()
  chat.application.settings.updateSettings({ allowReportingAndTracking: true })
  // These ids stand for names that people chose themselves. The event below must carry "custom" in
  // place of both.
  await chat.application.sessions.updateSession(chat.sessionId, session => ({
    ...session,
    settings: { ...session.settings, provider: 'custom-provider-home', modelId: 'secret' },
  }))
  chat.tools.run = askForCommand
  call({ call: 'run', id: 'a' })
  await send('Go')
  await decide(continuePausedToolCall)
  // The arguments are compared as a whole, so an additional field, such as one with the command,
  // would make this fail.
  expect(events).toHaveBeenCalledWith('work_mode_pause_act', {
    ...{ content: 'accept', target: 'user_exec', mode: 'work_mode' },
    ...{ provider: 'custom', model: 'custom' },
    ...{ session_id: expect.any(Number), engagement_time_msec: 1 },
  })
})

/**
 * Builds a call that waits because of the limit and not for approval. A tool behind it may
 * therefore still ask for approval once the limit is lifted.
 */
const atLimit = (toolCallId: string, toolName = 'look'): MessageToolCallPart => ({
  ...{ type: 'tool-call', state: 'paused', toolName, toolCallId, args: {}, stepIndex: 0 },
  pauseReason: { type: 'tool_call_limit', maxToolCalls: 25 },
})
/**
 * Puts a paused reply straight into the session, in place of all earlier messages, so that a test
 * need not make 25 calls first. The model then answers with text at once and calls no more tools.
 */
async function storeReply(...contentParts: Message['contentParts']) {
  const reply: Message = { ...createMessage('assistant'), contentParts, finishReason: 'tool-call-paused' }
  await chat.application.sessions.updateSessionWithMessages(chat.sessionId, session => ({
    ...session,
    messages: [createMessage('user', 'Go'), reply],
  }))
  chat.answer = asked => `Heard ${asked.at(-1)?.slice(3)}`
}

test('at the limit a stop ends the reply, and the chat takes the next message', async () => {
  await storeReply(atLimit('a'), atLimit('b'))
  await decide(stopPausedToolCall)
  // Unlike a denied approval, a stop at the limit does not send the errors back to the model: no
  // "Heard" follows, and the finish reason stays.
  expect(await describeReply()).toBe('a: [a error] [b error] (tool-call-paused)')
  await send('Next')
  expect(await describeReply()).toBe('a: Heard Next')
})

test('at the limit all calls go on together, and still ask where they have to', async () => {
  vi.spyOn(storage, 'getBlob').mockResolvedValue(null)
  vi.spyOn(storage, 'setBlob').mockResolvedValue()
  const ran: string[] = []
  chat.tools.run = askForCommand
  chat.tools.look = (_, { toolCallId }) => {
    ran.push(toolCallId)
    if (toolCallId === 'c') throw new Error('Nothing there')
    // This makes 50,000 characters, enough for the result to be stored apart from the message,
    // which the key at the end proves.
    return 'long '.repeat(10_000)
  }
  await storeReply(atLimit('a', 'run'), atLimit('b'), atLimit('c'))
  await decide(continuePausedToolCall)
  // One decision releases all three calls. Going past the limit is no approval of a command, so a
  // now waits for that, while b and the failing c end. As long as a waits, the model is not asked.
  expect(await describeReply()).toBe('a: [a paused] [b result] [c error] (tool-call-paused)')
  expect(ran).toEqual(['b', 'c'])
  const [, long] = await readCalls()
  expect(long?.resultStorageKey).toBeDefined()
})

describe('tools are counted, and at the limit', () => {
  /** The model uses a tool 24 times, and then calls two at once, of which the second is one too many. */
  beforeEach(async () => {
    // Serves both as the source of ids and as the model's memory of how far it is. Calls 1 to 24
    // come one at a time, then 25 and 26 together, and at 26 the answer is "Done".
    let count = 0
    const id = () => String(++count)
    chat.tools.look = () => 'seen'
    // Takes 50 ms, so call 25 is still running when call 26 meets the limit.
    chat.tools.think = () => new Promise(resolve => setTimeout(resolve, 50, 'thought'))
    chat.answer = () => {
      if (count < 24) return [{ call: 'look', id: id() }]
      return count === 24
        ? [
            { call: 'think', id: id() },
            { call: 'look', id: id() },
          ]
        : 'Done'
    }
  })

  test('a call waits for the user, while one that runs beside it is left to end', async () => {
    await send('Go')
    const calls = await readCalls()
    // Call 25 is among the 25 results, so the reply was not settled before the slow tool had
    // ended. Only call 26 waits.
    expect(calls.map(({ state }) => state)).toEqual([...Array(25).fill('result'), 'paused'])
    expect((await readReply()).finishReason).toBe('tool-call-paused')
    expect(chat.application.generationRuntime.get(chat.sessionId)?.phase).toBe('paused')
  })

  test('no call waits for the user after a stop', async () => {
    // The stop comes from within the running tool, at a time when call 26 has already met the
    // limit. The tool itself never ends, so nothing but the stop can finish call 25.
    chat.tools.think = () => {
      setTimeout(() => void stopAllMessageGenerations(chat.sessionId), 50)
      return new Promise(() => {})
    }
    await send('Go')
    const calls = await readCalls()
    // Call 26 ends as an error too. If it stayed paused, people would be asked about a reply that
    // they have stopped.
    expect(calls.map(({ state }) => state)).toEqual([...Array(24).fill('result'), 'error', 'error'])
  })
})

test('a large result never takes the place of an earlier one', async () => {
  // The same session and the same call id as the new result will have, so a key made of these two
  // alone would overwrite the old text.
  const earlier = `tool-result:${chat.sessionId}:a`
  const blobs = new Map([[earlier, 'old']])
  vi.spyOn(storage, 'getBlob').mockImplementation(async key => blobs.get(key) ?? null)
  vi.spyOn(storage, 'setBlob').mockImplementation(async (key, text) => void blobs.set(key, text))
  chat.tools.look = () => 'new'.repeat(20_000)
  call({ call: 'look', id: 'a' })
  await send('Go')
  const [{ resultStorageKey = '' } = {}] = await readCalls()
  // "new" 20,000 times is 60,000 characters: the whole result is stored, under a key other than
  // the earlier one.
  expect(blobs.get(resultStorageKey)).toHaveLength(60_000)
  expect(blobs.get(earlier)).toBe('old')
})

test.each(['global', 'session'] as const)('nobody is asked at the limit any more (%s)', async scope => {
  const { settings, sessions } = chat.application
  // The session starts with a value of its own, so that the global case has something to clear.
  await sessions.updateSession(chat.sessionId, session => ({
    ...session,
    settings: { ...session.settings, pauseOnToolCallLimit: true },
  }))
  chat.tools.look = () => 'seen'
  await storeReply(atLimit('a'))
  const { id } = await readReply()
  await disableToolCallLimitPauseAndContinue(chat.sessionId, id, 'a', scope)
  const session = await sessions.getSession(chat.sessionId)
  // For "global" the session's own value is removed and the general setting becomes false. For
  // "session" it is the other way round: the session gets false, and the general setting stays
  // true.
  expect(session?.settings?.pauseOnToolCallLimit).toBe(scope === 'global' ? undefined : false)
  expect(settings.getSettings().pauseOnToolCallLimit).toBe(scope !== 'global')
  // Polled, so that the test does not depend on the reply having ended when the call above
  // settles.
  await expect.poll(describeReply).toBe('a: [a result] Heard a="seen"')
})

test('a stop while a tool runs ends it, and no model is asked', async () => {
  let signal: AbortSignal | undefined
  chat.tools.look = (_, context) => {
    signal = context.abortSignal
    return new Promise(() => {})
  }
  await storeReply(atLimit('a'))
  chat.answer = () => expect.fail('asked')
  // Not awaited yet: the tool never ends by itself, so this settles only after the stop.
  const deciding = decide(continuePausedToolCall)
  // Once the signal is there the tool has really been started; a stop before that would test
  // something else.
  await expect.poll(() => signal).toBeDefined()
  expect(await describeReply()).toBe('a: [a call]…')
  await stopAllMessageGenerations(chat.sessionId)
  await deciding
  expect(signal?.aborted).toBe(true)
  expect(await describeReply()).toBe('a: [a error] (canceled)')
})

test.each([
  ['runs after it', false, 'a: [a result] [b result] Heard a="a done" b="b done"'],
  ['waits on when people stop the reply', true, 'a: [a error] [b paused] (canceled)'],
])('a call that is allowed while another one runs %s', async (_, isStopped, expected) => {
  let finish = () => {}
  const ran: string[] = []
  chat.tools.run = (input, context) => {
    // Comes before the push on purpose: without approval this throws, so ran lists only the runs
    // that were allowed.
    const done = askForCommand(input, context)
    ran.push(context.toolCallId)
    return context.toolCallId === 'b' ? done : new Promise(resolve => (finish = () => resolve(done)))
  }
  call({ call: 'run', id: 'a' }, { call: 'run', id: 'b' })
  await send('Go')
  const decisions = [decide(continuePausedToolCall)]
  // By the time a is listed, finish has been set as well, because both happen in the same
  // synchronous step of the tool.
  await expect.poll(() => ran).toEqual(['a'])
  decisions.push(decide(continuePausedToolCall, 'b'))
  // Leaves b's decision some time to take effect while a is still running. In the stopped case b
  // must not have run by then.
  await new Promise(resolve => setTimeout(resolve, 20))
  if (isStopped) await stopAllMessageGenerations(chat.sessionId)
  else finish()
  await Promise.all(decisions)
  // A stop ends only the call that was running. The yes to b is dropped, and b goes back to
  // waiting, so it can still be decided.
  expect(await describeReply()).toBe(expected)
  expect(ran).toEqual(isStopped ? ['a'] : ['a', 'b'])
})

test('tools that have gone end the reply, which says so; the others have run', async () => {
  chat.tools.look = () => 'seen'
  await storeReply(atLimit('a', 'gone'), atLimit('b'), atLimit('c', 'lost'))
  await decide(continuePausedToolCall)
  // Two tools are missing, but the reply names only the first. Each call keeps an error about its
  // own tool, and the model is not asked.
  expect(await readReply()).toMatchObject({ error: 'Tool "gone" is not available', errorCode: 10007 })
  expect(await describeReply()).toBe('a: [a error] [b result] [c error]')
  const [gone, , lost] = await readCalls()
  expect([gone?.result, lost?.result]).toMatchObject([
    { error: 'Tool "gone" is not available' },
    { error: 'Tool "lost" is not available' },
  ])
})

test('a call that has to ask once more waits, also beside one whose tool has gone', async () => {
  chat.tools.run = askForCommand
  await storeReply(atLimit('a', 'gone'), atLimit('b', 'run'))
  await decide(continuePausedToolCall)
  // A waiting call takes precedence over a missing tool: the reply stays paused and does not end
  // with the error of a.
  expect(await describeReply()).toBe('a: [a error] [b paused] (tool-call-paused)')
  await decide(continuePausedToolCall, 'b')
  expect(await describeReply()).toMatch(/^a: \[a error\] \[b result\] Heard /)
})

test.each([
  ['a call that never ended runs again', 'call', 'a: [a result] Heard a="again"'],
  ['the model hears a result again', 'result', 'a: [a result] Heard a="first"'],
] as const)('after a failure %s, and what followed is forgotten', async (_, state, expected) => {
  // Returns something other than the stored "first", so the text of the answer tells whether the
  // tool was run again.
  chat.tools.look = () => 'again'
  const { pauseReason: _reason, ...part } = atLimit('a')
  // The text "Half" follows the call, as if the model had broken off there. It must be gone from
  // the reply after the retry.
  await storeReply({ ...part, state, ...(state === 'result' && { result: 'first' }) }, { type: 'text', text: 'Half' })
  const { id } = await readReply()
  await chat.application.sessions.updateMessage(chat.sessionId, id, { error: 'Broken', finishReason: undefined })
  await decide(retryFromLastToolCallAfterApiError)
  expect(await describeReply()).toBe(expected)
  expect((await readReply()).error).toBeUndefined()
})

test('a call that runs again after a failure asks people where it has to', async () => {
  chat.tools.run = askForCommand
  const { pauseReason: _reason, ...part } = atLimit('a', 'run')
  await storeReply({ ...part, state: 'call' })
  // Trying again is no approval: the command is run without one, asks, and leaves the reply
  // paused.
  await decide(retryFromLastToolCallAfterApiError)
  expect(await describeReply()).toBe('a: [a paused] (tool-call-paused)')
})
