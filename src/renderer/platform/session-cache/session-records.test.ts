/*
 * Checks the pure list functions on hand-made records, without a query client, and compares whole
 * results so that cursor and total count as much as the items.
 */
import { expect, test } from 'vitest'
import type { SessionMetaRecord } from '../../../shared/session/session'
import { applySessionListUpdate, areSessionsInSamePinGroup, sortSessions } from './session-records'

const records = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, index) => ({ id: String(from + index) }) as SessionMetaRecord)

test('a change of the loaded records is reckoned into the total', () => {
  // Record 5 is on both pages, so 10 distinct ones are loaded. Dropping 0 and 1 leaves 8: the
  // total becomes 25 + 8 - 10 = 23, and the cursor is 8 because 8 < 23.
  const pages = [
    { items: records(0, 6), nextCursor: 6, total: 25 },
    { items: records(5, 10), nextCursor: 10, total: 25 },
  ]
  const list = applySessionListUpdate({ pages, pageParams: [0, 6] }, all => all.filter(({ id }) => Number(id) > 1))
  expect(list).toEqual({ pages: [{ items: records(2, 10), nextCursor: 8, total: 23 }], pageParams: [0] })
  const emptied = applySessionListUpdate(
    { pages: [{ items: records(0, 2), nextCursor: null, total: 2 }], pageParams: [0] },
    () => [],
  )
  expect(emptied.pages).toEqual([{ items: [], nextCursor: null, total: 0 }])
})

test('the old stored list is shown from its end, after the starred sessions', () => {
  const list = [{ id: 1 }, { id: 2, starred: true }, { id: 3, hidden: true }, { id: 4 }, { id: 5, starred: true }]
  // Starred ones keep their stored order, the others are reversed, and the hidden 3 is dropped.
  expect(sortSessions(list).map(({ id }) => id)).toEqual([2, 5, 4, 1])
})

// A missing star counts as unstarred, but a missing neighbour matches nothing.
test.each([
  [{ starred: true }, { starred: true }, true],
  [{ starred: false }, {}, true],
  [{ starred: true }, {}, false],
  [{}, undefined, false],
])('%j and %j are neighbours: %s', (one, other, expected) =>
  expect(areSessionsInSamePinGroup(one, other)).toBe(expected),
)
