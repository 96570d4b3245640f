/*
 * Checks how a chat that was cut short is repaired on loading, and how old or damaged chats are
 * read. Conversations are given in a short notation, which readConversation turns into a session
 * and writeConversation turns back for comparison. The second argument of recoverSessionOnLoad
 * tells by id which replies are still being written.
 */
import { expect, test } from 'vitest'
import type { Session } from '../../../shared/session/session'
import { migrateSession, type StoredSession } from '../../core/session/migrate-session'
import { type Notation, readConversation, writeConversation } from '../../core/session/test-conversations'
import { recoverSessionOnLoad } from './recover-session'

/** In the year 9999 as the clock then said. */
const FUTURE = 253_370_764_800_000
const nobody = () => false

/** As the program left it when it was ended: of "b…" nothing had arrived yet, of "g…" some words. */
function interrupt(session: Session): Session {
  // The reviver meets values at every depth, so replies in threads and forks are changed too, and
  // the session passed in stays as it was. Since the timestamps lie far ahead of the clock, the
  // expected results must hold however new a reply seems.
  return JSON.parse(JSON.stringify(session), (_, value) => {
    if (typeof value?.id !== 'string' || !/^[bg]\d/.test(value.id)) return value
    return { ...value, generating: true, timestamp: FUTURE, ...(value.id.startsWith('b') && { contentParts: [] }) }
  })
}

// The star marks the place among the forks of the branch that "main" shows. In "u1 b1" with a1, *,
// a3 the empty b1 goes and the next branch, a3, moves into main, leaving a1, *. When the empty
// branch is the last, the one before it moves in. A fork with a single branch left disappears.
test.each<[string, Notation, Notation]>([
  ['a reply that had begun', { main: 'u1 g1' }, { main: 'u1 g1' }],
  ['a reply that had not', { main: 'u1 b1', threads: ['u0 b0'] }, { main: 'u1', threads: ['u0'] }],
  [
    'the last branch, still empty',
    { main: 'u1 s1 b1', forks: { u1: ['a1', 'a2', '*'] } },
    { main: 'u1 s1 a2', forks: { u1: ['a1', '*'] } },
  ],
  [
    'an empty branch in the middle',
    { main: 'u1 b1', forks: { u1: ['a1', '*', 'a3'] } },
    { main: 'u1 a3', forks: { u1: ['a1', '*'] } },
  ],
  ['one of two branches', { main: 'u1 b1', forks: { u1: ['a1 u2', '*'] } }, { main: 'u1 a1 u2' }],
  [
    'an empty branch of a thread',
    { main: 'u9', threads: ['u1 b1'], forks: { u1: ['a1', '*'] } },
    { main: 'u9', threads: ['u1 a1'] },
  ],
  ['a branch that is not shown', { main: 'u1 a1', forks: { u1: ['*', 'b1'] } }, { main: 'u1 a1' }],
  [
    'one of several that are not shown',
    { main: 'u1 a1', forks: { u1: ['b1', 'a2', '*'] } },
    { main: 'u1 a1', forks: { u1: ['a2', '*'] } },
  ],
  [
    'a reply in a branch that keeps its question',
    { main: 'u1 u2 b1', forks: { u1: ['a1', '*'] } },
    { main: 'u1 u2', forks: { u1: ['a1', '*'] } },
  ],
])('a chat that was ended in %s', (_, before, after) => {
  const recovered = recoverSessionOnLoad(interrupt(readConversation(before)), nobody)
  expect(writeConversation(recovered)).toEqual(after)
  expect(JSON.stringify(recovered)).not.toContain('"generating":true')
  // A chat with nothing to repair comes back as the same object, so a second pass changes nothing.
  expect(recoverSessionOnLoad(recovered, nobody)).toBe(recovered)
})

test('a branch that was just opened stays empty', () => {
  // The shown branch is empty here as well, but no unfinished reply was removed from it, so it
  // must not be closed.
  const session = readConversation({ main: 'u1', forks: { u1: ['a1', '*'] } })
  expect(recoverSessionOnLoad(session, nobody)).toBe(session)
})

test('a reply that is being written goes on, the one beside it was left', () => {
  const session = interrupt(readConversation({ main: 'u1 b1 b2' }))
  const recovered = recoverSessionOnLoad(session, id => id === 'b1')
  expect(writeConversation(recovered)).toEqual({ main: 'u1 b1' })
  // Compared by identity: the reply still being written must not even be copied.
  expect(recovered.messages[1]).toBe(session.messages[1])
})

test('chats of every version can be read', () => {
  const message = { id: 'm', content: 'Hi' }
  const stored: StoredSession = {
    id: 's',
    name: 'Old',
    messages: [message, null],
    threads: [{ id: 't', name: '', createdAt: 0 }],
    messageForksHash: { m: { position: 0, createdAt: 0, lists: [{ id: 'l' }, { id: 'k', messages: [message] }] } },
  }
  const current = { id: 'm', role: 'user', contentParts: [{ type: 'text', text: 'Hi' }] }
  expect(migrateSession(stored)).toEqual({
    id: 's',
    name: 'Old',
    settings: {},
    messages: [current],
    threads: [{ id: 't', name: '', createdAt: 0, messages: [] }],
    messageForksHash: {
      m: {
        position: 0,
        createdAt: 0,
        lists: [
          { id: 'l', messages: [] },
          { id: 'k', messages: [current] },
        ],
      },
    },
  })
  // toEqual ignores keys that are undefined, so absent threads and forks need no mention here.
  expect(migrateSession({ id: 's', name: 'Empty' })).toEqual({ id: 's', name: 'Empty', settings: {}, messages: [] })
})

test.each<[string, Notation]>([
  ['settings', { main: 'u1 a1', threads: ['u0 a0'], forks: { u1: ['a2', '*'] } }],
  ['compactionPoints', { main: 'u1 a1', threads: ['u0 a0'], forks: { u1: ['a2', '*'] } }],
  ['threads', { main: 'u1 a1', forks: { u1: ['a2', '*'] } }],
  ['messageForksHash', { main: 'u1 a1', threads: ['u0 a0'] }],
  ['messages', { main: '', threads: [''], forks: { u1: ['', '*'] } }],
])('a chat whose "%s" were damaged keeps the rest', (damaged, remaining) => {
  const sound = readConversation({ main: 'u1 a1', threads: ['u0 a0'], forks: { u1: ['a2', '*'] } })
  // The replacer meets keys at every depth: "messages" becomes null in the chat, its threads and
  // its forks alike, which is why that case expects all of them empty. Settings and
  // compactionPoints are added first so that there is something to damage.
  const stored = JSON.stringify({ ...sound, settings: {}, compactionPoints: [] }, (key, value) => {
    return key === damaged ? null : value
  })
  const session = recoverSessionOnLoad(migrateSession(JSON.parse(stored)), nobody)
  expect(writeConversation(session)).toEqual(remaining)
  expect(JSON.stringify(session)).not.toContain('null')
})
