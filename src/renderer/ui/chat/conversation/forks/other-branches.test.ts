/*
 * Checks what is shown of the branches beside the current one, with plain data and no drawing. The
 * first test covers which messages of a branch are picked, the second how the set of open branches
 * moves from one state of the fork to the next.
 */
import { expect, test } from 'vitest'
import type { Message } from '../../../../../shared/session/message'
import type { MessageFork } from '../../../../../shared/session/session'
import { getOtherBranches, hideAll, keepShowing, startShowing } from './other-branches'

const message = (id: string, role: Message['role'], changes: Partial<Message> = {}): Message => ({
  id,
  role,
  contentParts: [],
  ...changes,
})

/** One list of messages for each branch, named by its letter. */
function createFork(position: number, lists: Record<string, Message[]>): MessageFork {
  return { position, createdAt: 0, lists: Object.entries(lists).map(([id, messages]) => ({ id, messages })) }
}

const summary = message('s', 'assistant', { isSummary: true })
const marker = message('m', 'assistant', { isForkMarker: true })

test('a branch is shown by its question and answer, and by what is still being written', () => {
  const fork = createFork(0, {
    a: [],
    b: [
      summary,
      message('q', 'user'),
      message('r', 'assistant'),
      message('q2', 'user'),
      message('r2', 'assistant', { generating: true }),
    ],
    c: [summary, marker],
    d: [message('x', 'assistant'), message('y', 'user'), message('z', 'assistant')],
  })
  // In b the summary is skipped, so q is the head and r its reply. Of q2 and r2 only r2 is being
  // written, which leaves one hidden. In d the head is no user message, so there is no reply, and
  // y is shown because its id was passed in.
  const branches = getOtherBranches(fork, new Set(['y']))
  expect(
    branches.map(({ index, head, reply, followUps, hiddenCount }) => [
      index,
      head.id,
      reply?.id,
      followUps.map(({ id }) => id).join(),
      hiddenCount,
    ]),
  ).toEqual([
    [1, 'q', 'r', 'r2', 1],
    [3, 'x', undefined, 'y', 1],
  ])
})

test('branches open when they are new or a reply begins in them, until another branch is chosen', () => {
  const writing = message('w', 'assistant', { generating: true })
  const done = message('w', 'assistant')
  const shownIds = (shown: { listIds: ReadonlySet<string> }) => [...shown.listIds].join()

  const first = startShowing(createFork(0, { a: [], b: [done] }))
  expect(shownIds(first)).toBe('')
  // The messages are copies, but nothing opens and the ids are the same, so the very same object
  // has to come back.
  expect(keepShowing(first, createFork(0, { a: [], b: [{ ...done }] }))).toBe(first)

  const begun = keepShowing(first, createFork(0, { a: [], b: [writing], c: [done] }))
  expect(shownIds(begun)).toBe('b,c')
  // A branch that opened for a reply stays open when the reply ends.
  const ended = keepShowing(begun, createFork(0, { a: [], b: [done], c: [done] }))
  expect(ended).toBe(begun)
  expect(shownIds(hideAll(ended))).toBe('')

  // Another position starts afresh: a opens for its running reply, while c, done and open before,
  // is closed.
  const switched = keepShowing({ ...ended, isExpanded: true }, createFork(1, { a: [writing], b: [], c: [done] }))
  expect(switched).toMatchObject({ isExpanded: false, position: 1 })
  expect(shownIds(switched)).toBe('a')
})
