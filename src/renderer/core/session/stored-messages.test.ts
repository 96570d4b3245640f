/*
 * Checks what happens to stored messages between disk and screen: older shapes and damaged fields
 * are migrated, and replies still marked as generating are closed or dropped. Several tests
 * compare by identity, since data that needs no change has to come back as the same object. The
 * last test covers the wrapper that names storage failures.
 */
import { expect, test, vi } from 'vitest'
import type { Message, MessageContentPart } from '../../../shared/session/message'
import { finalizeStaleGeneratingMessage, loadMessages } from './load-messages'
import { migrateMessage, type StoredMessage } from './migrate-message'
import { normalizeRepositoryError, SessionRepositoryError } from './session-errors'
import { readMessage, readMessages, writeMessages } from './test-conversations'

const text = (value: string): MessageContentPart => ({ type: 'text', text: value })
const reasoning: MessageContentPart = { type: 'reasoning', text: 'hm' }
const call: MessageContentPart = { type: 'tool-call', state: 'result', toolCallId: 'c', toolName: 'find' }
/**
 * The undefined url does not matter to toEqual, which treats it like a missing key.
 */
const picture: MessageContentPart = { type: 'image', storageKey: 'key', url: undefined }

// Old text counts only where the parts have no real text: it replaces the "..." placeholder, gives
// way to "New", and goes behind reasoning or a tool call. A picture that was still loading has no
// storage key and vanishes.
test.each<[string, StoredMessage, MessageContentPart[]]>([
  [
    'text and pictures',
    { content: 'Hello', pictures: [{ storageKey: 'key' }, { loading: true }] },
    [text('Hello'), picture],
  ],
  ['text behind a placeholder', { content: 'Done', contentParts: [text('...')] }, [text('Done')]],
  ['text that its parts have already', { content: 'Old', contentParts: [text('New')] }, [text('New')]],
  ['text beside reasoning', { content: 'Hello', contentParts: [reasoning] }, [reasoning, text('Hello')]],
  ['text beside a tool call', { content: 'Hello', contentParts: [call] }, [call, text('Hello')]],
  ['no text beside a tool call', { content: '', contentParts: [call] }, [call]],
  [
    'a picture beside a tool call',
    { content: '', contentParts: [call], pictures: [{ storageKey: 'key' }] },
    [call, picture],
  ],
  ['no text at all', { content: undefined }, [text('')]],
])('an old message with %s', (_, stored, parts) => {
  const migrated = migrateMessage({ id: 'm', role: 'assistant', ...stored })
  expect(migrated.contentParts).toEqual(parts)
  // Migrating twice must change nothing, down to the same object.
  expect(migrateMessage(migrated)).toBe(migrated)
  // Once migrated, a message whose parts are emptied has to stay empty; the old text must not be
  // read into it again.
  const erased: StoredMessage = { ...migrated, contentParts: [] }
  expect(migrateMessage(erased).contentParts).toEqual([])
})

test.each<[string, StoredMessage, Partial<Message>]>([
  ['no parts', { contentParts: null }, { contentParts: [] }],
  ['a part that is nothing', { contentParts: [null, text('a')] }, { contentParts: [text('a')] }],
  ['no files and no status', { files: null, status: null }, {}],
  ['a time beyond every calendar', { timestamp: 8.64e15 }, {}],
  ['words for a time', { timestamp: JSON.parse('"yesterday"') }, {}],
])('a damaged message with %s can be read', (_, damage, expected) => {
  const sound: Message = { id: 'm', role: 'user', contentParts: [text('Hi')] }
  const migrated = migrateMessage({ ...sound, ...damage })
  // The strict comparison also fails on keys set to undefined, so bad files, status and timestamp
  // must be gone altogether.
  expect(migrated).toStrictEqual({ ...sound, ...expected })
  expect(migrateMessage(migrated)).toBe(migrated)
})

test('an old web search becomes a finished tool call, once', () => {
  // No role is given, so the result also shows the fallback to "user". The call id is built from
  // the message id, the queries are joined with a comma, and a link without a snippet repeats its
  // title.
  const migrated = migrateMessage({
    id: 'm',
    contentParts: [text('a')],
    webBrowsing: { query: ['a', 'b'], links: [{ title: 'Page', url: 'https://example.com' }] },
  })
  expect(migrated).toEqual({
    id: 'm',
    role: 'user',
    contentParts: [
      {
        type: 'tool-call',
        state: 'result',
        toolCallId: 'web_search_m',
        toolName: 'web_search',
        args: { query: 'a, b' },
        result: { query: 'a, b', searchResults: [{ title: 'Page', link: 'https://example.com', snippet: 'Page' }] },
      },
      text('a'),
    ],
  })
  expect(migrateMessage(migrated)).toBe(migrated)
})

/**
 * The fields come last and so can replace the text that readMessage makes from the id.
 */
const stale = (id: string, fields: Partial<Message>): Message => ({ ...readMessage(id), generating: true, ...fields })

test('replies that a stopped program left behind are closed, or dropped when they say nothing', () => {
  // a2 holds just an empty text and a3 no parts, so both go. a4 is as empty but carries an error
  // that must remain visible.
  const messages = [
    readMessage('u1'),
    stale('a1', { timestamp: 99 }),
    stale('a2', { timestamp: 99, contentParts: [text('')] }),
    stale('a3', { contentParts: [] }),
    stale('a4', { contentParts: [], error: 'no connection' }),
    stale('a5', { timestamp: 99 }),
  ]
  // The callback names replies that are still being made; a5 is one and keeps its generating mark.
  const loaded = loadMessages(messages, id => id === 'a5')
  expect(writeMessages(loaded.messages)).toBe('u1 a1 a4 a5')
  expect(loaded.messages.map(message => message.generating)).toEqual([undefined, false, false, true])
  expect(loaded.recoveredStaleGeneration).toBe(true)

  const sound = readMessages('u1 a1')
  expect(loadMessages(sound, () => false)).toEqual({ messages: sound, recoveredStaleGeneration: false })
  // With nothing to recover, even the array is the same one.
  expect(loadMessages(sound, () => false).messages).toBe(sound)
})

test('a running tool call of a stale reply fails, one that waits for the user still waits', () => {
  // The old result key must not survive beside the new error result.
  const running: MessageContentPart = { ...call, state: 'call', startTime: 4000, resultStorageKey: 'old' }
  const waiting: MessageContentPart = { ...call, state: 'paused' }
  // The fixed clock makes the duration exact: 9000 - 4000 = 5000.
  vi.useFakeTimers({ now: 9000 })
  const closed = finalizeStaleGeneratingMessage(stale('a1', { contentParts: [running, waiting] }), () => false)
  expect(closed.contentParts).toEqual([
    {
      type: 'tool-call',
      state: 'error',
      toolCallId: 'c',
      toolName: 'find',
      startTime: 4000,
      duration: 5000,
      result: { error: 'Tool execution was interrupted before its result was persisted.' },
    },
    waiting,
  ])
  // Without this the later tests would run on the fake clock.
  vi.useRealTimers()
})

test('a storage failure is named once', async () => {
  const cause = new Error('full')
  const fail = () => Promise.reject(cause)
  // Catching turns the rejection into a value; had the call succeeded, named would be undefined
  // and the match would fail.
  const named = await normalizeRepositoryError('setSession', fail, 's1').catch(error => error)
  expect(named).toMatchObject({
    message: 'Session repository operation failed: setSession (s1)',
    cause,
    sessionId: 's1',
  })
  // An error that is already wrapped passes through, so the inner operation "setSession" and its
  // session id are kept rather than "update".
  const again = await normalizeRepositoryError('update', () => Promise.reject(named)).catch(error => error)
  expect(again).toBe(named)
  expect(again).toBeInstanceOf(SessionRepositoryError)
})
