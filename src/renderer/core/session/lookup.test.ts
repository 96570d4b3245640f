/*
 * Checks how messages are found across the main list, threads and saved branches, and what is
 * worked out from such lists, such as controllable replies, summary boundaries and tool calls as
 * text. Conversations are written as strings of message ids, where a star keeps the place of the
 * branch that is shown in the list itself.
 */
import { expect, test } from 'vitest'
import type { MessageToolCallPart } from '../../../shared/session/message'
import { findLastCompactionBoundaryMessage } from './compaction-boundary'
import { getGenerationControlMessages } from './generation-control'
import { findMessageContext, findMessageLocation, findMessageSourceThread } from './lookup'
import { insertMessageAt } from './message-list'
import { getConversationMessages, getReachableSessionMessages } from './reachable-messages'
import { readConversation, readMessage, readMessages, writeMessages } from './test-conversations'
import { flattenToolCallPart, flattenToolCallPartsToText } from './tool-calls-as-text'

/**
 * Forks are nested here: u2 stands in a saved branch of u1 and u7 in one of u5, so a4 and a9 lie
 * behind two forks.
 */
const session = readConversation({
  main: 'u1 a1',
  threads: ['u5 s5 a5 u6'],
  forks: { u1: ['*', 'a2 u2 a3'], u2: ['*', 'a4'], u5: ['a7 u7 a8', '*'], u7: ['a9', '*'] },
})

test('a walk reaches every branch once, the given lists first', () => {
  expect(writeMessages(getReachableSessionMessages(session))).toBe('u1 a1 u5 s5 a5 u6 a2 u2 a3 a7 u7 a8 a4 a9')
  const repeated = readConversation({ main: 'u1 a1', forks: { u1: ['*', 'a1 u2'] } })
  expect(writeMessages(getConversationMessages(repeated, repeated.messages))).toBe('u1 a1 u2')
})

test.each([
  ['a1', 'u1 a1', undefined],
  ['u6', 'u5 s5 a5 u6', 'thread0'],
  ['a8', 'u5 s5 a7 u7 a8', 'thread0'],
  ['a9', 'u5 s5 a7 u7 a9', 'thread0'],
  ['a4', 'u1 a2 u2 a4', undefined],
])('%s is found at the end of the path %s', (id, path, thread) => {
  // The path to a9 is u5 with its summary s5, then a7 and u7, then a9; a8 is cut off because it
  // follows the anchor u7.
  const context = findMessageContext(session, id)
  expect(writeMessages(context?.list ?? [])).toBe(path)
  expect(context?.list[context.index]?.id).toBe(id)
  expect(findMessageSourceThread(session, id)?.id).toBe(thread)
  // This is the list that stores the message, so a4 has index 0 here but 3 in the path above.
  const location = findMessageLocation(session, id)
  expect(location?.list[location.index]?.id).toBe(id)
})

test('forks that only lead to each other end the search', () => {
  // a2 hangs on u3, u3 on u2, and u2 on u3 again, whose fork is already visited, so no start is
  // reached.
  const circular = readConversation({ main: 'u1', forks: { u2: ['*', 'u3 a3'], u3: ['*', 'u2 a2'] } })
  expect(findMessageContext(circular, 'a2')).toBeNull()
})

test('messages are found after inserts elsewhere in the same list', () => {
  const first = readMessages('u1 u2 u3')
  const second = insertMessageAt(first, 0, readMessage('u0'))
  // Both lists come from the first one, and neither insert may show in the other: u3 is at 3 in
  // one and at 2 in the other.
  const sibling = insertMessageAt(first, 3, readMessage('u9'))
  const places = (list: typeof first) =>
    ['u0', 'u1', 'u3', 'u9'].map(id => findMessageLocation({ id: '', name: '', messages: list }, id)?.index)
  expect(places(second)).toEqual([0, 1, 3, undefined])
  expect(places(sibling)).toEqual([undefined, 0, 2, 3])
})

test('a reply of an archived thread is controlled only while it runs', () => {
  const generating = readConversation({ main: 'u1 a1', threads: ['u5 a5 a6'] })
  for (const message of generating.threads?.[0]?.messages ?? []) message.generating = true
  expect(writeMessages(getGenerationControlMessages(generating))).toBe('u1 a1')
  // u5 is named as active but is no reply, and a5 is a reply that is not named, so only a6 joins
  // the main list.
  expect(writeMessages(getGenerationControlMessages(generating, new Set(['u5', 'a6'])))).toBe('u1 a1 a6')
})

test('a summary covers up to the last message that is sent', () => {
  const messages = readMessages('y1 u1 a1 s1 a2 a3 y2')
  const generating = { ...readMessage('a2'), generating: true }
  const marker = { ...readMessage('a3'), isForkMarker: true }
  const context = messages.map(message => [generating, marker].find(({ id }) => id === message.id) ?? message)
  // Everything behind a1 is passed over, including a2, which is still being written, and the fork
  // marker a3.
  expect(findLastCompactionBoundaryMessage(context)?.id).toBe('a1')
})

// A long result keeps 1500 characters and names its full length. JSON can't hold a bigint, so 10n
// has to become text in another way.
test.each<[Partial<MessageToolCallPart>, string | null]>([
  [{ state: 'result', result: 'ok' }, '[tool find]\nresult: ok'],
  [{ state: 'result', args: { name: 'x' } }, '[tool find]\nargs: {"name":"x"}\nresult: (empty)'],
  [{ state: 'error', result: { error: 'gone' } }, '[tool find]\nerror: {"error":"gone"}'],
  [
    { state: 'result', result: 'x'.repeat(2000) },
    `[tool find]\nresult: ${'x'.repeat(1500)}…[truncated, 2000 chars total]`,
  ],
  [{ state: 'result', result: 10n }, '[tool find]\nresult: 10'],
  [{ state: 'call' }, null],
  [{ state: 'paused' }, null],
])('a tool call %o becomes text', (fields, expected) => {
  const part: MessageToolCallPart = { type: 'tool-call', toolCallId: 'c', toolName: 'find', state: 'call', ...fields }
  expect(flattenToolCallPart(part)).toBe(expected)
  const [plain, withCall] = [readMessage('a1'), { ...readMessage('a2'), contentParts: [part] }]
  const [same, flat] = flattenToolCallPartsToText([plain, withCall])
  expect(same).toBe(plain)
  // A call without an outcome has no text, and its part is dropped instead of leaving an empty
  // one.
  expect(flat?.contentParts).toEqual(expected === null ? [] : [{ type: 'text', text: expected }])
})
