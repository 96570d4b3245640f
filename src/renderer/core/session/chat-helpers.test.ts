/*
 * Tests small helpers around a chat, mostly one per test: search, turns, token estimates,
 * attachments, streaming and the state of the input box. Conversations are written as short ids
 * such as 'u1 a1', which the helpers of test-conversations turn into messages and back, so an
 * expected order reads as one string.
 */
import { expect, test } from 'vitest'
import type { Message, MessageToolCallPart } from '../../../shared/session/message'
import { getToolResultImageReference } from '../../../shared/session/tool-result-image'
import { findGroupedLastTurnStart } from './last-turn'
import { getSubmitAvailability, IDLE_SESSION_LOCK_STATE, sessionLockStatesEqual } from './lock-state'
import { planAttachmentOwnershipTransfers } from './long-file-owners'
import { searchSessionMessages } from './search-messages'
import { finalizeReasoningDuration, getAbortStoppedAt, getToolInputId, shouldPersistStreamingChunk } from './streaming'
import { readConversation, readMessage, readMessages, writeMessages } from './test-conversations'
import { countLines } from './text-values'
import { estimateMessageToolCallTokens } from './tool-call-tokens'

/**
 * Keeps the message that belongs to the id and replaces only its content.
 */
const say = (id: string, text: string): Message => ({ ...readMessage(id), contentParts: [{ type: 'text', text }] })
const call: MessageToolCallPart = { type: 'tool-call', state: 'call', toolCallId: 'c', toolName: 'view_image' }

// Case is ignored and the dot is literal, so 'A.B' finds 'a.b' but not 'axb'. The current messages
// come first, then the threads from the last to the first, each read backwards; the empty query
// shows the whole order.
test.each([
  ['A.B', 'a2 u1 u5'],
  ['[image]', 'a6'],
  ['x y', 'u6'],
  ['', 'a2 a1 u1 a6 u6 u5'],
])('a search for "%s" finds %s, newest first', (query, found) => {
  const session = readConversation({ main: '' })
  session.messages = [say('u1', 'a.b'), say('a1', 'axb'), say('a2', '1 a.b')]
  session.threads = [
    { id: 't1', name: '', createdAt: 0, messages: [say('u5', 'a.b')] },
    {
      id: 't2',
      name: '',
      createdAt: 0,
      messages: [say('u6', 'x y'), { ...say('a6', ''), contentParts: [{ type: 'image', storageKey: 'k' }] }],
    },
  ]
  expect(writeMessages(searchSessionMessages(session, query))).toBe(found)
})

// The index counts from 0: with two replies after u2 the turn still starts at u2, which is 2. No
// turn gives -1.
test.each([
  ['u1 a1 u2', 2],
  ['u1 a1 u2 a2 a3', 2],
  ['u1 y1', -1],
  ['a1', -1],
])('the last turn of "%s" starts at %i', (messages, index) => {
  expect(findGroupedLastTurnStart(readMessages(messages))).toBe(index)
})

test('a fork marker is no reply', () => {
  expect(findGroupedLastTurnStart([readMessage('u1'), { ...readMessage('a1'), isForkMarker: true }])).toBe(-1)
})

test('tool calls are estimated by the length of what is sent', () => {
  // JSON can't hold an object that contains itself, yet the estimate must not fail on it: both
  // calls together give 26, which is 8 more than the running one alone.
  const circular: Record<string, unknown> = {}
  circular.self = circular
  const running = { ...call, args: 'x'.repeat(37), result: 'not yet' }
  const estimate = (...contentParts: MessageToolCallPart[]) => estimateMessageToolCallTokens({ contentParts })
  expect(estimate(running)).toBe(18)
  expect(estimate({ ...running, state: 'result', result: { a: 1 } })).toBe(19)
  expect(estimate({ ...call, args: circular }, running)).toBe(26)
})

test('an attachment goes to the first message that has it too', () => {
  const withFiles = (id: string, ...ids: number[]): Message => ({
    ...readMessage(id),
    files: ids.map(sessionAttachmentId => ({ id: 'f', name: 'f', fileType: '', sessionAttachmentId })),
  })
  const removed = [withFiles('u1', 1, 2, 3)]
  // The removed message is still in the list and must be skipped, or it would get its own
  // attachments back. Attachment 1 has no other message, 2 goes to u2 and not also to u3, 3 moves
  // once though u3 names it twice, and 9 was never orphaned.
  const remaining = [...removed, withFiles('u2', 2, 9), withFiles('u3', 2, 3, 3)]
  expect(planAttachmentOwnershipTransfers(removed, remaining)).toEqual([
    { attachmentId: 2, messageId: 'u2' },
    { attachmentId: 3, messageId: 'u3' },
  ])
})

// The fields of the part win over those in the result, so 'image/png' beats 'x'. An empty path is
// left out, and an empty key with a list as result gives no picture.
test.each<[Partial<MessageToolCallPart>, unknown]>([
  [
    { result: { image_storage_key: 'k', media_type: 'image/png', file_path: '' } },
    { storageKey: 'k', mediaType: 'image/png' },
  ],
  [
    { resultImageStorageKey: 'k', resultImageMediaType: 'image/png', result: { media_type: 'x', file_path: '/a' } },
    { storageKey: 'k', mediaType: 'image/png', filePath: '/a' },
  ],
  [{ resultImageStorageKey: '', result: ['k'] }, null],
])('the picture of %o', (fields, reference) => {
  expect(getToolResultImageReference({ ...call, state: 'result', ...fields })).toEqual(reference)
})

test('a streaming reply is stored with every tool call and its result, else after the interval', () => {
  for (const type of ['tool-call', 'tool-result']) expect(shouldPersistStreamingChunk(type, 10, 2000)).toBe(true)
  // The interval is inclusive: 1999 ms is too early, 2000 is enough.
  expect([1999, 2000].map(ms => shouldPersistStreamingChunk('text-delta', ms, 2000))).toEqual([false, true])
})

test('durations end when the user stopped, and a duration of zero is one', () => {
  const stop = new AbortController()
  // A number as abort reason is the time of the stop, so the duration is 500 - 400 = 100. Any
  // other reason, like the error below, falls back to the time passed in.
  stop.abort(500)
  const part = { type: 'reasoning' as const, text: '', startTime: 400 }
  expect(finalizeReasoningDuration(part, getAbortStoppedAt(stop.signal, 900))).toEqual({ ...part, duration: 100 })
  expect(getAbortStoppedAt(AbortSignal.abort(new Error('deleted')), 900)).toBe(900)
  // A test for truthiness would take 0 for a missing duration and measure again.
  const instant = { ...part, duration: 0 }
  expect(finalizeReasoningDuration(instant)).toBe(instant)
})

test('tool inputs are read under the names of every provider', () => {
  expect(getToolInputId({ toolCallId: 'a', id: 'b' })).toBe('a')
  // An id that is not a string is passed over for the next name.
  expect(getToolInputId({ toolCallId: 1, id: 'b' })).toBe('b')
})

// A pair of \r\n is one break, and a lone \r is one too. Empty text has 0 lines here, whereas
// getContentStats starts from 1.
test.each([
  ['a\r\nb\rc\nd', 4],
  ['a', 1],
  ['', 0],
  [undefined, 0],
])('%o has %i lines', (text, lines) => expect(countLines(text)).toBe(lines))

test('the input box says why it can not send', () => {
  // Two reasons hold at once, and the compaction is the one reported.
  const busy = { ...IDLE_SESSION_LOCK_STATE, compactionRunning: true, awaitingPauseDecision: true }
  expect(getSubmitAvailability(busy)).toEqual({ control: 'send', blockReason: 'compaction' })
  expect(getSubmitAvailability({ ...IDLE_SESSION_LOCK_STATE, anyReplyGenerating: true })).toEqual({ control: 'stop' })
  // The copy is another object, so equality has to go by the fields.
  expect(sessionLockStatesEqual(busy, { ...busy })).toBe(true)
  expect(sessionLockStatesEqual(busy, { ...busy, generatingReplyCount: 1 })).toBe(false)
})
