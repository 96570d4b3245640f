// A model hears of tasks that have ended after its reply.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMessage, type Message, type MessageBackgroundTask } from '../../shared/session/message'
import { queueBackgroundTaskNotification } from '../engine/follow-ups/background-notifications'
import { submitNewUserMessage } from '../engine/sending/send-message'
import { continuePausedToolCall } from '../engine/sending/settle-tool-calls'
import { startWorkChat, type WorkChat } from './test-work-chat'

let chat: WorkChat
// Each test gets a chat of its own, so the lists that `see` compares start empty.
beforeEach(async () => {
  chat = await startWorkChat()
})
afterEach(() => chat.end())

const send = (text: string) =>
  submitNewUserMessage(chat.sessionId, { newUserMsg: createMessage('user', text), needGenerating: true })

/**
 * The id is derived from the record: `task('kite')` has the id `image-generation:kite:done` each
 * time, so queueing it again is the same notice. Its summary, "kite is there", is what `repeat`
 * picks out of the text that the model was given.
 */
const task = (recordId: string): MessageBackgroundTask => ({
  ...{ id: `image-generation:${recordId}:done`, recordId, type: 'image_generation', status: 'completed' },
  ...{ startedAt: 1, finishedAt: 2, elapsedMs: 1, summary: `${recordId} is there` },
})
/**
 * What a tool returns when its work goes on in the background. The `recordId` is what ties a later
 * task to this call.
 */
const accepted = (recordId: string) => ({
  ...{ ok: true, command: 'image generate', accepted: true, background: true, status: 'pending', startedAt: 1 },
  ...{ recordId, wait: { mode: 'callback', managedBy: 'parlane', modelShouldPoll: false } },
})
/**
 * A reply whose call has already returned, for tests that begin after the work was handed over.
 */
const begun = (toolCallId: string, recordId: string): Message => ({
  ...createMessage('assistant'),
  contentParts: [
    { type: 'tool-call', state: 'result', toolName: 'parlane_cli', toolCallId, args: {}, result: accepted(recordId) },
  ],
})

/** The model says what it was told of. */
const repeat = (asked: string[]) => `Heard: ${/"summary":"([^"]*)/.exec(asked.at(-1) ?? '')?.[1] ?? 'a person'}`
/**
 * Compares only the first line of each message, but the whole list, so a message too many fails as
 * well. It tries again for up to 5 seconds.
 */
const see = (...messages: string[]) =>
  vi.waitFor(async () => expect((await chat.describe()).map(text => text.split('\n')[0])).toEqual(messages), 5000)
const NOTICE = 'u: [Automated Parlane background-task notification]'

test('it is told once, and only when its reply has ended', async () => {
  chat.tools.parlane_cli = (_, { toolCallId }) => {
    // Queued twice while the reply is still running, as the tool returns only 100 ms later.
    for (let count = 0; count < 2; count++) queueBackgroundTaskNotification(chat.sessionId, toolCallId, task('kite'))
    return new Promise(resolve => setTimeout(resolve, 100, accepted('kite')))
  }
  // With one message the model calls the tool; with more it repeats what it heard last.
  chat.answer = asked => (asked.length === 1 ? [{ call: 'parlane_cli', id: 'a' }] : repeat(asked))
  await send('Paint')
  // The running reply ends with "a person", so the notice did not get into it. It comes as a
  // message of its own, once, with an answer of its own.
  await see('u: Paint', 'a: [a result] Heard: a person', NOTICE, 'a: Heard: kite is there')
  // A third time, now after it was told. The answer to "Thanks" must not mention the kite again.
  queueBackgroundTaskNotification(chat.sessionId, 'a', task('kite'))
  await send('Thanks')
  await see(
    'u: Paint',
    'a: [a result] Heard: a person',
    NOTICE,
    'a: Heard: kite is there',
    'u: Thanks',
    'a: Heard: a person',
  )
})

test('it is not told while people have to decide, and at once when they have', async () => {
  chat.tools.run = (_, { toolCallId, approved }) => {
    // An error with this name pauses the call instead of failing it. When the call goes on, the
    // tool runs again with `approved` set and returns "done".
    if (!approved) throw { name: 'UserExecApprovalPausedError', toolCallId, command: 'ls' }
    return 'done'
  }
  chat.answer = asked => (asked.length === 1 ? [{ call: 'run', id: 'a' }] : repeat(asked))
  await send('Go')
  queueBackgroundTaskNotification(chat.sessionId, 'a', task('boat'))
  // That something doesn't happen can't be polled for, so the notice gets 300 ms in which it could
  // wrongly appear.
  await new Promise(resolve => setTimeout(resolve, 300))
  await see('u: Go', 'a: [a paused] (tool-call-paused)')
  const reply = (await chat.readShown()).at(-1)
  await continuePausedToolCall(chat.sessionId, reply?.id ?? '', 'a')
  await see('u: Go', 'a: [a result] Heard: a person', NOTICE, 'a: Heard: boat is there')
})

test.each(['a thread', 'a branch'])('it answers in %s that asked, though people look at another one', async place => {
  chat.answer = repeat
  const record = place === 'a thread' ? 'house' : 'garden'
  // The list on the screen has a `call_0` too, but with the record "tree". The id of the call fits
  // both places, and only the record tells which one asked.
  const messages = [createMessage('user', 'Then'), begun('call_0', record)]
  const question = createMessage('user', 'Today')
  // Position 0 is the branch on the screen; the messages that asked lie in the second list, which
  // is the one read below.
  const fork = {
    position: 0,
    createdAt: 1,
    lists: [
      { id: 'shown', messages: [] },
      { id: 'other', messages },
    ],
  }
  await chat.application.sessions.updateSessionWithMessages(chat.sessionId, session => ({
    ...session,
    messages: [question, begun('call_0', 'tree')],
    ...(place === 'a thread'
      ? { threads: [{ id: 'old', name: 'Old', createdAt: 1, messages }] }
      : { messageForksHash: { [question.id]: fork } }),
  }))
  queueBackgroundTaskNotification(chat.sessionId, 'call_0', task(record))
  await vi.waitFor(async () => {
    const session = await chat.application.sessionQueryBridge.getSession(chat.sessionId)
    const list = session?.threads?.[0] ?? session?.messageForksHash?.[question.id]?.lists[1]
    const text = `Heard: ${record} is there`
    expect(list?.messages.at(-1)).toMatchObject({ generating: false, contentParts: [{ type: 'text', text }] })
  }, 5000)
  // The list that people look at has gained neither the notice nor an answer.
  await see('u: Today', 'a: [call_0 result]')
})

test('nobody is told where the call is gone, and a chat that people have put away stays there', async () => {
  const { sessions, sessionQueryBridge } = chat.application
  await sessions.updateSessionWithMessages(chat.sessionId, session => ({ ...session, messages: [begun('a', 'moon')] }))
  // No message has a call with this id, so there is no place in which to answer.
  queueBackgroundTaskNotification(chat.sessionId, 'gone', task('sun'))
  await new Promise(resolve => setTimeout(resolve, 300))
  await see('a: [a result]')
  await sessions.archiveSession(chat.sessionId)
  queueBackgroundTaskNotification(chat.sessionId, 'a', task('moon'))
  await new Promise(resolve => setTimeout(resolve, 300))
  // The chat still has its time of archiving: the notice has neither brought it back nor added a
  // message, though its call "a" is there.
  expect(await sessionQueryBridge.getSession(chat.sessionId)).toMatchObject({ archivedAt: expect.any(Number) })
  await see('a: [a result]')
})

test('it is told once, however often the chat can’t be stored', async () => {
  chat.answer = repeat
  const { sessions } = chat.application
  await sessions.updateSessionWithMessages(chat.sessionId, session => ({ ...session, messages: [begun('a', 'star')] }))
  const update = vi.spyOn(sessions, 'updateSessionWithMessages')
  // Only the first update fails, and later ones reach the real service. The notice has to survive
  // that failure and still appear just once.
  update.mockRejectedValueOnce(new Error('The disk is full'))
  queueBackgroundTaskNotification(chat.sessionId, 'a', task('star'))
  await see('a: [a result]', NOTICE, 'a: Heard: star is there')
})
