/*
 * Checks the way of a summary into a chat, first through the pure functions and then through whole
 * runs of the service. Chats are written as short strings of message ids, so that the order after
 * a commit can be compared at a glance. The runs work on one stored chat in memory with a fixed id
 * and time, and a mocked summary request is where a test changes the chat, fails or aborts in the
 * middle of a run.
 */
import { expect, test, vi } from 'vitest'
import type { Message } from '../../../shared/session/message'
import type { CompactionPoint, Session } from '../../../shared/session/session'
import type { Settings } from '../../../shared/settings/settings'
import { type Notation, readConversation, readMessage, writeConversation } from '../session/test-conversations'
import { buildCompactionCommitPatch } from './commit-compaction'
import { summarizeConversation } from './compaction-prompt'
import {
  CompactionService,
  type CompactionServiceOptions,
  isAutoCompactionEnabled,
  type SummaryRequest,
  type SummaryResult,
} from './compaction-service'

/**
 * The chat's own points come first, then those of each thread, so an index in this list tells the
 * owner: 0 is the chat, 1 its first thread.
 */
const points = (session: Session) => [session.compactionPoints, ...(session.threads ?? []).map(t => t.compactionPoints)]
const point = (boundaryMessageId: string): CompactionPoint => ({
  summaryMessageId: 's9',
  boundaryMessageId,
  createdAt: 0,
})

// The last column is that index. In the third case a7 stands in a fork of u5, which belongs to the
// first thread, so the point goes there and the expected index is 1.
test.each<[string, Notation, Notation, number]>([
  ['u1', { main: 'u1 s1 u2' }, { main: 'u1 s9 s1 u2' }, 0],
  ['a5', { main: 'u1', threads: ['u5 a5 u6'] }, { main: 'u1', threads: ['u5 a5 s9 u6'] }, 1],
  [
    'a7',
    { main: 'u1', threads: ['u5 a5'], forks: { u5: ['*', 'a7 u7'] } },
    { main: 'u1', threads: ['u5 a5'], forks: { u5: ['*', 'a7 s9 u7'] } },
    1,
  ],
])('a summary up to %s stands right behind it, its point in the same thread', (boundary, before, after, owner) => {
  const session = buildCompactionCommitPatch(readConversation(before), readMessage('s9'), point(boundary))
  expect(session && writeConversation(session)).toEqual(after)
  expect(
    session &&
      points(session)
        .map(list => list?.length ?? 0)
        .indexOf(1),
  ).toBe(owner)
})

test('a summary of what is gone is not stored', () => {
  expect(buildCompactionCommitPatch(readConversation({ main: 'u1' }), readMessage('s9'), point('u7'))).toBeNull()
})

// An empty chat setting leaves the choice to the global one, and with nothing set on either side
// the answer is true.
test.each([
  [{ autoCompaction: false }, { autoCompaction: true }, false],
  [{ autoCompaction: true }, { autoCompaction: false }, true],
  [{}, { autoCompaction: false }, false],
  [undefined, {}, true],
])('the session setting %o comes before the global one %o', (session, global, expected) => {
  expect(isAutoCompactionEnabled(session, global)).toBe(expected)
})

test('the request to summarise follows the messages, with the default text for a blank prompt', () => {
  const [message, request] = summarizeConversation([readMessage('u1')], 'Deutsch', ' \n')
  expect(message?.id).toBe('u1')
  expect(request?.contentParts).toEqual([{ type: 'text', text: expect.stringContaining('Write in Deutsch;') }])
  expect(summarizeConversation([], 'English', ' Briefly. ')[0]?.contentParts).toEqual([
    { type: 'text', text: 'Briefly.' },
  ])
})

/** A service over one stored chat. */
function setUp(main: string, options: Partial<CompactionServiceOptions> = {}) {
  // Kept in an object so that a test can replace the session in the middle of a run, and the
  // service, the writer and talk all see the new one.
  const stored = { session: readConversation({ main }) as Session | null }
  const generate = vi.fn(async (_: SummaryRequest): Promise<SummaryResult> => ({ success: true, summary: 'All of it' }))
  const log = vi.fn()
  const service = new CompactionService({
    sessions: {
      getSession: async () => stored.session,
      getSessionSettings: async () => ({}),
      // Applies the update to whatever is stored at that moment, which is what lets a test take
      // the boundary away before the commit.
      async updateSessionWithMessages(_, update) {
        stored.session = update(stored.session)
      },
    },
    settings: {
      getSettings: () => ({ language: 'en', defaultChatModel: { provider: 'p', model: 'm' } }) as Settings,
    },
    policy: {
      // The policy is in favour each time, so unless a test overrides it, a run that does nothing
      // was stopped by something else.
      shouldCompact: () => true,
      getCompactionContext: (session: Session): Message[] => session.messages,
    },
    summaries: { generate },
    logger: { log },
    createId: () => 's9',
    // Shows up as createdAt 7 in the stored point. The options spread after it can replace any of
    // these defaults.
    now: () => 7,
    ...options,
  })
  const talk = () => stored.session && writeConversation(stored.session).main
  return { service, generate, log, stored, talk }
}

// The context is y1 u1 a1 s1 and the boundary is a1, so the older summary s1 is not sent, and s9
// goes in between a1 and s1.
test('a run asks for a summary of what it covers and stores it', async () => {
  const { service, generate, stored, talk } = setUp('y1 u1 a1 s1')
  expect(await service.run('session', { prompt: ' Briefly. ' })).toEqual({
    success: true,
    compacted: true,
    summaryMessageId: 's9',
  })
  expect(talk()).toBe('y1 u1 a1 s9 s1')
  expect(stored.session?.compactionPoints).toEqual([{ summaryMessageId: 's9', boundaryMessageId: 'a1', createdAt: 7 }])
  const request = generate.mock.calls[0]?.[0]
  expect(request?.messages.map(message => message.id)).toEqual(['y1', 'u1', 'a1'])
  expect(request?.prompt).toBe('Briefly.')
})

test('a summary of a text of others counts as one', async () => {
  const { service, stored } = setUp('y1 u1 a1')
  // Index 1 is u1. A file attached to it is enough to make the summary count as told by others.
  Object.assign(stored.session?.messages[1] ?? {}, { files: [{ id: 'f', name: 'a.pdf', fileType: '' }] })
  await service.run('session')
  expect(stored.session?.messages.at(-1)).toMatchObject({ isSummary: true, isToldByOthers: true })
})

test('of two runs at once one compacts', async () => {
  const { service, generate } = setUp('u1 a1')
  // Both calls pass the first look at the set, since neither has marked the chat yet. The first
  // one marks it after its check, and the second then finds the mark when its own check is done.
  const results = await Promise.all([service.run('session'), service.run('session')])
  expect(results.map(result => 'alreadyRunning' in result)).toEqual([false, true])
  expect(generate).toHaveBeenCalledOnce()
  expect(service.isInProgress('session')).toBe(false)
})

// The global setting is absent here and would count as on, so it is the false in the chat that
// stops the first run. Force skips that check but not the rest of the run.
test('switched off for the session, only a forced run compacts', async () => {
  const { service, stored, talk } = setUp('u1 a1')
  if (stored.session) stored.session.settings = { autoCompaction: false }
  expect(await service.run('session')).toEqual({ success: true, compacted: false })
  expect((await service.run('session', { force: true })).compacted).toBe(true)
  expect(talk()).toBe('u1 a1 s9')
})

test('when the last message that it covers is deleted meanwhile, nothing is stored', async () => {
  const { service, stored, generate, log, talk } = setUp('u1 a1')
  // The chat loses a1 after the context was read and before the commit, so the summary is written
  // but finds no place. The result is still a success, and only the log tells of it.
  generate.mockImplementation(async () => {
    stored.session = readConversation({ main: 'u1' })
    return { success: true, summary: 'All of it' }
  })
  expect(await service.run('session')).toEqual({ success: true, compacted: false })
  expect(talk()).toBe('u1')
  expect(log).toHaveBeenCalledWith('warn', expect.stringContaining('compaction abandoned'), {
    sessionId: 'session',
    boundaryMessageId: 'a1',
  })
})

const cause = new Error('No connection')
// Each row names the code, the message, the chat to begin with and a step that spoils the run. An
// answer that says it failed gives summary_failed, while a rejected promise gives update_failed,
// even with the same error.
test.each<[string, string, string, (test: ReturnType<typeof setUp>) => void]>([
  ['no_messages', 'No messages to compact', 'y1', () => {}],
  [
    'summary_failed',
    'No connection',
    'u1',
    ({ generate }) => generate.mockResolvedValue({ success: false, error: cause }),
  ],
  [
    'summary_failed',
    'Failed to generate summary',
    'u1',
    ({ generate }) => generate.mockResolvedValue({ success: true, summary: '' }),
  ],
  ['update_failed', 'No connection', 'u1', ({ generate }) => generate.mockRejectedValue(cause)],
  [
    'update_failed',
    'Session not found during update',
    'u1',
    ({ generate, stored }) =>
      generate.mockImplementation(async () => {
        // The session vanishes while the summary is written, so it is the update that fails, not
        // the loading at the start.
        stored.session = null
        return { success: true, summary: 'All of it' }
      }),
  ],
])('a run fails with "%s": %s', async (code, message, main, prepare) => {
  const test = setUp(main)
  prepare(test)
  expect(await test.service.run('session')).toMatchObject({ success: false, failure: { code, message } })
  // A failed run has to release the chat too, or no later run could start.
  expect(test.service.isInProgress('session')).toBe(false)
})

test('an abort ends a run whose summary is never answered', async () => {
  const { service, generate } = setUp('u1 a1')
  const stop = new AbortController()
  generate.mockImplementation(({ signal }) => {
    expect(signal).toBe(stop.signal)
    // Put off to a microtask, so that the request has been handed back before the abort comes. The
    // promise below never settles, so only the abort can end the run.
    queueMicrotask(() => stop.abort())
    return new Promise(() => {})
  })
  const result = await service.run('session', { signal: stop.signal })
  expect(result).toMatchObject({ success: false, failure: { code: 'summary_failed', cause: stop.signal.reason } })
  expect(service.isInProgress('session')).toBe(false)
  // The same signal is already aborted now, so this run fails before it makes a request, and the
  // count of calls stays at one.
  expect(await service.run('session', { signal: stop.signal })).toMatchObject({ success: false })
  expect(generate).toHaveBeenCalledOnce()
})
