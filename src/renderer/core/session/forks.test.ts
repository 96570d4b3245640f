/*
 * Checks the changes of forks on conversations in a short notation, where "*" marks the shown
 * branch, whose messages stand in the list of the anchor. One table applies a change and compares
 * the whole conversation before and after, a second lists changes that must be refused with null.
 * A last test runs the service against a stored session held in a variable, since only there do
 * saving, the callbacks and the missing session come into play.
 */
import { expect, test, vi } from 'vitest'
import type { Session } from '../../../shared/session/session'
import { ForkService } from './fork-service'
import {
  buildCreateForkPatch,
  buildDeleteForkPatch,
  buildExpandForkPatch,
  buildSaveAndResendForkPatch,
  buildSwitchForkPatch,
  buildSwitchForkToPatch,
} from './forks'
import type { SessionMessagesPatch } from './lookup'
import { type Notation, readConversation, readMessage, writeConversation } from './test-conversations'

/**
 * Each helper below leaves the session open, so that a table row can name a change before its
 * conversation has been read.
 */
type Build = (session: Session) => SessionMessagesPatch | null

const create =
  (anchor: string): Build =>
  session =>
    buildCreateForkPatch(session, anchor)
const resend =
  (id: string, copy: string): Build =>
  session =>
    buildSaveAndResendForkPatch(session, id, readMessage(copy))
const next =
  (anchor: string): Build =>
  session =>
    buildSwitchForkPatch(session, anchor, 'next')
const prev =
  (anchor: string): Build =>
  session =>
    buildSwitchForkPatch(session, anchor, 'prev')
const show =
  (anchor: string, index: number): Build =>
  session =>
    buildSwitchForkToPatch(session, anchor, index)
const remove =
  (anchor: string): Build =>
  session =>
    buildDeleteForkPatch(session, anchor)
const expand =
  (anchor: string): Build =>
  session =>
    buildExpandForkPatch(session, anchor)

/**
 * The shown branch is the last of three, at position 2: "next" goes around to (2 + 1) % 3 = 0, and
 * "prev" goes to 1.
 */
const three: Notation = { main: 'u1 a3', forks: { u1: ['a1', 'a2 u2', '*'] } }
/**
 * Nothing follows the anchor, so the shown branch is dropped on leaving. Steps then count among
 * a1, a3 and a4 from index 1: "next" gives a4 and "prev" a1. A number still counts in the old
 * list, so 2 means a3, which ends up at position 1.
 */
const emptyInTheMiddle: Notation = { main: 'u1', forks: { u1: ['a1', '*', 'a3', 'a4'] } }
/**
 * Once the empty branch is dropped, position 2 is cut to 1, the last of the two left. Both
 * directions lead from there to a1.
 */
const emptyAtTheEnd: Notation = { main: 'u1', forks: { u1: ['a1', 'a2', '*'] } }
/**
 * Here u2 stands in a saved branch of u1, not in the main list. A switch at u2 has to rewrite that
 * saved branch and leave the shown messages alone.
 */
const nested: Notation = { main: 'u1 a9', forks: { u1: ['a1 u2 a2', '*'], u2: ['*', 'a3'] } }

// The columns are a name, the change, and the conversation before and after it. In the row with an
// edited message the fork hangs on a1, because a summary can't be an anchor, and s1 stays in front
// of the branches.
test.each<[string, Build, Notation, Notation]>([
  ['a first branch', create('u1'), { main: 'u1 a1 u2' }, { main: 'u1', forks: { u1: ['a1 u2', '*'] } }],
  ['a further branch', create('u1'), three, { main: 'u1', forks: { u1: ['a1', 'a2 u2', 'a3', '*'] } }],
  ['summaries, which stay', create('a1'), { main: 'a1 s1 s2 u2' }, { main: 'a1 s1 s2', forks: { a1: ['u2', '*'] } }],
  [
    'a branch in a thread',
    create('u1'),
    { main: 'u9', threads: ['u0', 'u1 a1'] },
    { main: 'u9', threads: ['u0', 'u1'], forks: { u1: ['a1', '*'] } },
  ],
  [
    'an edited message',
    resend('u2', 'u3'),
    { main: 'u1 a1 s1 u2 a2' },
    { main: 'u1 a1 s1 u3', forks: { a1: ['u2 a2', '*'] } },
  ],
  ['the next branch, going around', next('u1'), three, { main: 'u1 a1', forks: { u1: ['*', 'a2 u2', 'a3'] } }],
  ['the previous branch', prev('u1'), three, { main: 'u1 a2 u2', forks: { u1: ['a1', '*', 'a3'] } }],
  ['a branch by its index', show('u1', 0), three, { main: 'u1 a1', forks: { u1: ['*', 'a2 u2', 'a3'] } }],
  ['next to an empty branch', next('u1'), emptyInTheMiddle, { main: 'u1 a4', forks: { u1: ['a1', 'a3', '*'] } }],
  ['before an empty branch', prev('u1'), emptyInTheMiddle, { main: 'u1 a1', forks: { u1: ['*', 'a3', 'a4'] } }],
  ['past an empty branch', show('u1', 2), emptyInTheMiddle, { main: 'u1 a3', forks: { u1: ['a1', '*', 'a4'] } }],
  ['next to an empty last branch', next('u1'), emptyAtTheEnd, { main: 'u1 a1', forks: { u1: ['*', 'a2'] } }],
  ['before an empty last branch', prev('u1'), emptyAtTheEnd, { main: 'u1 a1', forks: { u1: ['*', 'a2'] } }],
  ['the only other branch', next('u1'), { main: 'u1', forks: { u1: ['a1 u2', '*'] } }, { main: 'u1 a1 u2' }],
  [
    'a branch inside a saved one',
    next('u2'),
    nested,
    { main: 'u1 a9', forks: { u1: ['a1 u2 a3', '*'], u2: ['a2', '*'] } },
  ],
  ['without the shown branch', remove('u1'), three, { main: 'u1 a2 u2', forks: { u1: ['a1', '*'] } }],
  [
    'without one of two branches',
    remove('u1'),
    { main: 'u1 a1', forks: { u1: ['*', 'a2'] } },
    { main: 'u1 a2', forks: { u1: ['*'] } },
  ],
  ['without the last branch', remove('u1'), { main: 'u1 a1', forks: { u1: ['*'] } }, { main: 'u1' }],
  [
    'without a branch and the forks in it',
    remove('u1'),
    { main: 'u1 a1 u2 a2', forks: { u1: ['*', 'a9'], u2: ['*', 'a3'] } },
    { main: 'u1 a9', forks: { u1: ['*'] } },
  ],
  ['all branches in a row', expand('u1'), three, { main: 'u1 a3 a1 a2 u2' }],
])('shows %s', (_, build, before, after) => {
  const session = readConversation(before)
  // A patch may carry an undefined fork map, which replaces the old one in this spread; that is
  // how a fork that is over disappears.
  expect(writeConversation({ ...session, ...build(session) })).toEqual(after)
})

// Each row stops at a different check, such as an empty tail, an anchor inside a saved branch, or
// an index like 3 or 1.5 that finds no list.
test.each<[string, Build, Notation]>([
  ['a branch behind the last message', create('u2'), { main: 'u1 a1 u2' }],
  ['a branch behind the last summary', create('a1'), { main: 'u1 a1 s1' }],
  ['a branch inside a saved one', create('a1'), nested],
  ['an edit of the first message', resend('u1', 'u3'), { main: 'u1 a1' }],
  ['an edit behind nothing but summaries', resend('u1', 'u3'), { main: 's1 u1 a1' }],
  ['a switch to the branch shown', show('u1', 2), three],
  ['a switch to no branch', show('u1', 3), three],
  ['a switch to half a branch', show('u1', 1.5), three],
  ['a switch of a message without branches', next('a3'), three],
  ['a change at a message that is gone', expand('u5'), { main: 'u1', forks: { u5: ['*', 'a2'] } }],
  ['a name that every object has', next('constructor'), { main: 'constructor a1' }],
])('refuses %s', (_, build, before) => expect(build(readConversation(before))).toBeNull())

test('the service changes the stored session, tells what came of it, and fails without one', async () => {
  let stored: Session | null = readConversation({ main: 'u1 a1' })
  // Stands in for the storage: it applies the update to the variable and reports at once that it
  // is stored.
  const forks = new ForkService({
    async updateSessionWithMessages(_, update, options) {
      stored = update(stored)
      options?.onFullSessionPersisted?.()
    },
  })
  const before = stored
  await forks.create('session', 'a1')
  // Nothing follows a1, so the patch is null and the service hands back the very same session
  // object.
  expect(stored).toBe(before)
  await forks.create('session', 'u1')
  // The branch just opened is empty and gets dropped, which leaves a1 as the only one, so the fork
  // ends and the chat is as it was.
  await forks.switch('session', 'u1', 'next')
  expect(writeConversation(stored)).toEqual({ main: 'u1 a1' })

  const told = vi.fn()
  await forks.createEdited('session', 'u1', readMessage('u2'), told)
  await forks.createEdited('session', 'a1', readMessage('a2'), told)
  // The callback comes in both cases: u1 has no message before it, so no branch is made, while a1
  // can hang on u1.
  expect(told.mock.calls).toEqual([[false], [true]])
  await forks.delete('session', 'u1', removed => told(removed.map(({ id }) => id)))
  expect(told).toHaveBeenLastCalledWith(['a2'])
  // Only the main list is compared, since u1 keeps a fork with a single list after the delete.
  expect(writeConversation(stored)).toMatchObject({ main: 'u1 a1' })

  stored = null
  await expect(forks.expand('session', 'u1')).rejects.toThrow('Session not found')
})
