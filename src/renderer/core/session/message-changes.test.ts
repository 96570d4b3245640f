/*
 * Checks the functions that insert, update, replace, remove and edit messages. Most tests read a
 * conversation from a short notation, apply one change and compare either the notation written
 * back or the identity of the objects. Identity counts because a session, thread or list that did
 * not change must stay the same object. A star in a fork marks the place of the branch that is
 * shown in the main list or thread.
 */
import { expect, test } from 'vitest'
import type { MessageContentPart } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { applyMessageEdit } from './edit-message'
import { applyMessageInsert } from './insert-message'
import { applyMessageRemoval } from './remove-message'
import { MessageAnchorNotFoundError } from './session-errors'
import { type Notation, readConversation, readMessage, writeConversation } from './test-conversations'
import { applyMessagesReplace, applyMessageUpdate } from './update-message'

/**
 * A change is a function of the session, so the tables below can name it before their conversation
 * exists.
 */
type Change = (session: Session) => Session

const insert =
  (id: string, anchor?: string): Change =>
  session =>
    applyMessageInsert(session, session.id, readMessage(id), anchor)
const remove =
  (id: string): Change =>
  session =>
    applyMessageRemoval(session, session.id, id)

// The anchor's place decides. For u1 the insert skips s1 and s2 and lands at index 3, and for u0
// it stays in the thread. In the last case a2 is found, but in a saved branch, so the message goes
// to the end of the main list as if the anchor were gone.
test.each<[string, Change, Notation, Notation]>([
  ['behind the summaries of its anchor', insert('a9', 'u1'), { main: 'u1 s1 s2 u2' }, { main: 'u1 s1 s2 a9 u2' }],
  [
    'in the thread of its anchor',
    insert('a9', 'u0'),
    { main: 'u1', threads: ['u0 a0'] },
    { main: 'u1', threads: ['u0 a9 a0'] },
  ],
  ['at the end when its anchor is gone', insert('a9', 'u7'), { main: 'u1 a1' }, { main: 'u1 a1 a9' }],
  [
    'at the end when its anchor is not shown',
    insert('a9', 'a2'),
    { main: 'u1 a1', forks: { u1: ['*', 'a2'] } },
    { main: 'u1 a1 a9', forks: { u1: ['*', 'a2'] } },
  ],
])('a message is inserted %s', (_, change, before, after) => {
  expect(writeConversation(change(readConversation(before)))).toEqual(after)
})

test('a message that needs its anchor is not put elsewhere, but may already be there', () => {
  const session = readConversation({ main: 'u1 a1', threads: ['u0'] })
  const options = { requireAnchor: true }
  // Neither the anchor u7 nor a9 itself is anywhere in the chat, so there is no place to fall back
  // on.
  expect(() => applyMessageInsert(session, 'session', readMessage('a9'), 'u7', options)).toThrow(
    new MessageAnchorNotFoundError('session', 'u7'),
  )
  // u0 already stands in a thread, which is enough: the missing anchor no longer matters and
  // nothing is copied.
  expect(applyMessageInsert(session, 'session', readMessage('u0'), 'u7', options)).toBe(session)
})

// A saved branch that becomes empty goes, and a fork left with the shown branch alone goes too.
// When the shown branch loses its last message, a saved one takes its place: a2 moves into the
// main list, and the star stays in front of a3 u3. That must not happen where u1 already ends the
// list and the removed message is a0 before it or the summary s1 behind it, since neither belongs
// to a branch. Removing the anchor u1 leaves its fork stored under the same id.
test.each<[string, Change, Notation, Notation]>([
  [
    'in a saved branch, which goes',
    remove('a1'),
    { main: 'u1 a3', forks: { u1: ['a1', 'a2', '*'] } },
    { main: 'u1 a3', forks: { u1: ['a2', '*'] } },
  ],
  ['in the only other branch', remove('a1'), { main: 'u1 a3', forks: { u1: ['a1', '*'] } }, { main: 'u1 a3' }],
  [
    'that the shown branch ends with',
    remove('a1'),
    { main: 'u1 a1', forks: { u1: ['*', 'a2', 'a3 u3'] } },
    { main: 'u1 a2', forks: { u1: ['*', 'a3 u3'] } },
  ],
  [
    'that the shown branch of a thread ends with',
    remove('a2'),
    { main: 'u9', threads: ['u1 a2'], forks: { u1: ['a1', '*'] } },
    { main: 'u9', threads: ['u1 a1'] },
  ],
  [
    'while the reply of a new branch is on its way',
    remove('a0'),
    { main: 'u0 a0 u1', forks: { u1: ['a1', '*'] } },
    { main: 'u0 u1', forks: { u1: ['a1', '*'] } },
  ],
  [
    'that summarises what a new branch follows',
    remove('s1'),
    { main: 'u1 s1', forks: { u1: ['a1', '*'] } },
    { main: 'u1', forks: { u1: ['a1', '*'] } },
  ],
  [
    'that others branch from',
    remove('u1'),
    { main: 'u0 u1 a1', forks: { u1: ['*', 'a2'] } },
    { main: 'u0 a1', forks: { u1: ['*', 'a2'] } },
  ],
])('a message is removed %s', (_, change, before, after) => {
  expect(writeConversation(change(readConversation(before)))).toEqual(after)
})

test('with a summary goes its compaction, with a boundary it stays', () => {
  // The point names both messages, but only the loss of its summary s1 removes it.
  const point = { summaryMessageId: 's1', boundaryMessageId: 'a1', createdAt: 0 }
  const session = { ...readConversation({ main: 'u1 a1 s1' }), compactionPoints: [point] }
  expect(applyMessageRemoval(session, 'session', 's1').compactionPoints).toEqual([])
  expect(applyMessageRemoval(session, 'session', 'a1').compactionPoints).toEqual([point])
})

test('a change keeps every record that it does not touch', () => {
  const session = readConversation({
    main: 'u1 a1 u2 a2',
    threads: ['u5 a5', 'u6 a6'],
    forks: { u1: ['*', 'a3 u3'], u5: ['*', 'a7'] },
  })
  const { threads, messageForksHash: forks } = session
  const update = (id: string) => applyMessageUpdate(session, 'session', id, { generating: true })

  const main = update('a1')
  // Comparing by identity leaves just the records that were replaced, so this also proves that the
  // other three messages were kept.
  expect(main.messages.filter((message, index) => message !== session.messages[index])).toEqual([
    { ...readMessage('a1'), generating: true },
  ])
  expect([main.threads, main.messageForksHash]).toEqual([threads, forks])
  // An equal copy would pass the comparison above, so identity is checked separately.
  expect(main.threads).toBe(threads)
  expect(main.messageForksHash).toBe(forks)

  const thread = update('a6')
  expect([thread.messages, thread.threads?.[0]]).toEqual([session.messages, threads?.[0]])
  expect(thread.messages).toBe(session.messages)
  expect(thread.threads?.[0]).toBe(threads?.[0])

  // a3 stands in the second branch of u1, so the fork of u5 and the first branch of u1 have to
  // survive as the same objects.
  const branch = update('a3')
  expect(branch.messages).toBe(session.messages)
  expect(branch.messageForksHash?.u5).toBe(forks?.u5)
  expect(branch.messageForksHash?.u1?.lists[0]).toBe(forks?.u1?.lists[0])
  expect(applyMessageRemoval(session, 'session', 'a5').threads?.[1]).toBe(threads?.[1])
})

// The walk in getGenerationControlBase is remembered for each session object, so a needless copy
// would make it run again.
test.each<[string, Change]>([
  ['an update of a message that is gone', session => applyMessageUpdate(session, session.id, 'a9', { error: 'x' })],
  [
    'an update to what it says already',
    session => applyMessageUpdate(session, session.id, 'a1', { role: 'assistant' }),
  ],
  ['a message that is there already', insert('a1', 'u1')],
  ['a removal of a message that is gone', remove('a9')],
  ['a list replaced by itself', session => applyMessagesReplace(session, session.id, list => list)],
])('%s gives back the session itself', (_, change) => {
  const session = readConversation({ main: 'u1 a1', threads: ['u0'], forks: { u1: ['*', 'a2'] } })
  expect(change(session)).toBe(session)
})

test('an update calls its function with the stored message and clears a field without a value', () => {
  const session = readConversation({ main: 'u1 a1' })
  const running = applyMessageUpdate(session, 'session', 'a1', { generating: true, error: 'x' })
  // The function sees the error x from the first update, which is how x! comes about. toEqual
  // treats a field set to undefined like a missing one, so either way of clearing passes.
  const done = applyMessageUpdate(running, 'session', 'a1', ({ error }) => ({
    generating: undefined,
    error: `${error}!`,
  }))
  expect(done.messages[1]).toEqual({ ...readMessage('a1'), error: 'x!' })
})

test('a replaced list has no gaps', () => {
  const session = readConversation({ main: 'u1 a1' })
  // The callback may return null or undefined among the messages, and these are left out of the
  // stored list.
  const replaced = applyMessagesReplace(session, 'session', list => [null, ...list, undefined])
  expect(writeConversation(replaced)).toEqual({ main: 'u1 a1' })
})

test('in a damaged list that holds a message twice both are updated and removed', () => {
  const session = readConversation({ main: 'u1 a1 u2 a1' })
  const updated = applyMessageUpdate(session, 'session', 'a1', { generating: false })
  // The value false tells the two updated copies from the untouched messages, which have no such
  // field.
  expect(updated.messages.map(message => message.generating)).toEqual([undefined, false, undefined, false])
  expect(writeConversation(applyMessageRemoval(updated, 'session', 'a1'))).toEqual({ main: 'u1 u2' })
})

test('a change of a session that is gone fails', () => {
  // The second word of the expected text is the id passed in, which happens to be session as well.
  expect(() => applyMessageRemoval(null, 'session', 'a1')).toThrow('session session not found')
})

const text = (value: string): MessageContentPart => ({ type: 'text', text: value })
const hidden: MessageContentPart = { type: 'text', text: 'signed', protocolOnly: true }
const call: MessageContentPart = { type: 'tool-call', state: 'result', toolCallId: 'c', toolName: 'web_search' }

// The number in each edit counts the editable texts, not the parts. In the first case 1 means b,
// although b is the third part. A protocolOnly text is not counted, so 0 means a behind it, and
// where no editable text exists the new one is added at the end.
test.each<[string, MessageContentPart[], [place: number, text: string][], MessageContentPart[]]>([
  ['its last text only', [text('a'), call, text('b')], [[1, 'y']], [text('a'), call, text('y')]],
  ['nothing without a change', [text('a'), call], [], [text('a'), call]],
  ['a text that the provider alone needs as it is', [hidden, text('a')], [[0, 'y']], [hidden, text('y')]],
  ['a text behind all parts', [call, hidden], [[0, 'y']], [call, hidden, text('y')]],
])('an edited reply takes %s', (_, contentParts, texts, expected) => {
  const stored = { ...readMessage('a1'), contentParts }
  expect(
    applyMessageEdit(stored, { role: 'assistant', texts: new Map(texts), isToldByOthers: false }).contentParts,
  ).toEqual(expected)
})
