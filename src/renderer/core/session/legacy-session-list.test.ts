/*
 * Checks the sort numbers given to the entries of an old chat list, starred and hidden ones
 * included.
 */
import { expect, test } from 'vitest'
import { createSessionMetaRecordsFromLegacyList } from './legacy-session-list'

test('an old session list keeps its order on the screen', () => {
  const entries = [
    { id: 'a', name: 'oldest' },
    { id: 'b', name: 'first star', starred: true },
    { id: 'c', name: 'gone', hidden: true, starred: true },
    { id: 'd', name: 'second star', starred: true },
    { id: 'e', name: 'newest' },
  ]
  const records = createSessionMetaRecordsFromLegacyList(entries, 100_000)
  // Hidden c has no place on the screen, so it gets the 4 shown entries plus its index 2: 100,000
  // - 6 * 1000 = 94,000.
  expect(records.map(({ id, sortOrder, createdAt }) => [id, sortOrder, createdAt])).toEqual([
    ['a', 97_000, 100_000],
    ['b', 100_000, 99_000],
    ['c', 94_000, 98_000],
    ['d', 99_000, 97_000],
    ['e', 98_000, 96_000],
  ])
})
