/*
 * Checks how many published copilots fill the row beside people's own, when there are more to
 * view, and that no id appears twice.
 */
import { expect, test } from 'vitest'
import { offerCopilots } from './offered-copilots'

const make = (name: string, count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: `${name}${index}`, name, prompt: '' }))
/**
 * Twelve are more than the row takes. Beside four own ones there is room for 10 - 4 - 1 = 5, and
 * with none for 9.
 */
const published = make('p', 12)

test.each([
  ['without any of their own', [], published, 9, true],
  ['with some', make('own', 4), published, 5, true],
  ['with some that they have added', published.slice(0, 4), published, 5, true],
  ['with as many as there is room for', make('own', 9), published, 0, true],
  ['with many', make('own', 30), published, 0, true],
  ['without the service', make('own', 4), [], 0, false],
  ['while few are published', make('own', 4), published.slice(0, 5), 5, false],
])('people %s are offered others', (_, mine, others, count, hasMore) => {
  const offered = offerCopilots(mine, others)
  expect([offered.mine, offered.featured.length, offered.hasMore]).toEqual([mine, count, hasMore])
  // Matters most where the user's own are the first four published ones: these are filtered out,
  // and five of the other eight remain.
  const ids = [...offered.mine, ...offered.featured].map(({ id }) => id)
  expect(new Set(ids).size).toBe(ids.length)
})
