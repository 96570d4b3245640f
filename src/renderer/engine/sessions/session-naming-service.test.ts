/*
 * Checks when a chat gets a name, when the model is asked for one and when an answer is thrown
 * away. The tests share `session`, `settings`, `answer` and `requests`, which are set anew before
 * each test together with a new service, so no attempt carries over. A test adjusts these
 * variables, reports a change and moves the fake clock, then looks at the names and the recorded
 * requests.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ApiError } from '../../../shared/errors/errors'
import type { Session } from '../../../shared/session/session'
import { getMessageText } from '../../core/session/message-text'
import { readMessage } from '../../core/session/test-conversations'
import type { TextRequest } from './ask-for-text'
import { SessionNamingService } from './session-naming-service'

const answered: Session = {
  id: 'chat',
  name: 'Untitled',
  threadName: '',
  messages: [readMessage('y0'), readMessage('u1'), readMessage('a1')],
}
const generating = { ...readMessage('a1'), generating: true }

let session: Session | null
let settings: object
let answer: (request: TextRequest) => string | Promise<string>
let requests: TextRequest[]
let service: SessionNamingService

beforeEach(() => {
  vi.useFakeTimers()
  session = answered
  settings = { language: 'en' }
  requests = []
  answer = () => 'A walk'
  service = new SessionNamingService({
    sessions: {
      // Looks at the variable when called, so a test can replace the chat while an attempt is
      // under way.
      getSession: async () => session,
      async updateSessionWithMessages(_, update) {
        session = update(session!)
        return session
      },
    },
    settings: { getSettings: () => settings as never },
    async askForText(request) {
      requests.push(request)
      return answer(request)
    },
    // Thrown again so that an unexpected error is not swallowed. The `ApiError` used below must
    // therefore count as an expected one.
    reportUnexpectedError(error) {
      throw error
    },
  })
})

/** Tells of a change and gives the service time to act on it. */
async function change(patch: Partial<Session> = {}, milliseconds = 2000) {
  if (session) session = { ...session, ...patch }
  if (session) service.syncAutoTitle(session)
  // The default of 2000 ms outlasts the 1000 ms that the service waits before it asks. The
  // asynchronous variant also lets promises go on between timers.
  await vi.advanceTimersByTimeAsync(milliseconds)
}

const names = () => [session?.name, session?.threadName]

test('a chat is named once, by the beginning of what was said', async () => {
  answer = () => '<think>Short,\nthen.</think> “A walk” '
  // The second report comes while the first attempt is still pending and starts no other; the
  // third finds the chat named. That leaves one request.
  service.syncAutoTitle(answered)
  await change()
  await change()
  expect(names()).toEqual(['A walk', 'A walk'])
  expect(requests).toHaveLength(1)
  const prompt = requests[0]!.messages.map(message => getMessageText(message)).join()
  expect(prompt).toContain('```\nu1\n\n---------\n\na1\n```')
  expect(prompt).toContain('Use English.')
})

test.each<[string, Partial<Session>, (string | undefined)[]]>([
  ['without an answer', { messages: [readMessage('u1')] }, ['Untitled', '']],
  [
    'whose only answer has failed',
    { messages: [readMessage('u1'), { ...readMessage('a1'), error: 'No' }] },
    ['Untitled', ''],
  ],
  ['whose first answer is on its way', { messages: [readMessage('u1'), generating] }, ['A walk', 'A walk']],
  ['with a name and a new thread', { name: 'Mine' }, ['Mine', 'A walk']],
])('a chat %s', async (_, patch, expected) => {
  await change(patch)
  expect(names()).toEqual(expected)
})

test('nobody is asked when people name their chats themselves', async () => {
  settings = { autoGenerateTitle: false }
  await change()
  expect(requests).toHaveLength(0)
})

test.each<[string, Partial<Session>]>([
  ['got a name from its user', { name: 'Mine' }],
  ['holds another conversation', { messages: [readMessage('u2'), readMessage('a2')] }],
])('a name comes too late for a chat that %s', async (_, patch) => {
  // The chat changes while its name is being found, so the check before writing turns the answer
  // down. With the name "Mine" only the thread would still need one, which is no longer the action
  // that the attempt began with.
  answer = () => {
    session = { ...answered, ...patch }
    return 'A walk'
  }
  await change()
  expect(names()).toEqual([patch.name ?? 'Untitled', ''])
})

test('after a failure the next attempt waits for the end of the reply, or for a minute', async () => {
  answer = () => {
    throw new ApiError('Busy')
  }
  await change({ messages: [readMessage('u1'), generating] })
  await change()
  expect(requests).toHaveLength(1)
  // The end of the reply lifts the wait at 4 s, and the second attempt fails at 5 s. At 54 s it is
  // still too early for another; at 66 s the third may begin.
  await change({ messages: answered.messages }, 50_000)
  await change()
  expect(requests).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(10_000)
  answer = () => 'A walk'
  await change()
  expect(names()).toEqual(['A walk', 'A walk'])
})

test('a deleted chat asks for no name any more', async () => {
  service.syncAutoTitle(answered)
  service.clearSessionState('chat')
  await vi.advanceTimersByTimeAsync(2000)
  expect(requests).toHaveLength(0)

  // This answer ends only by being aborted, so the attempt is still active when the chat is
  // cleared.
  answer = ({ signal }) => new Promise((_, fail) => signal?.addEventListener('abort', () => fail(signal.reason)))
  await change()
  service.clearSessionState('chat')
  expect(requests[0]?.signal?.aborted).toBe(true)
})
