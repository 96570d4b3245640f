/*
 * Checks the one-line summary of a thought and the pieces that a long one is cut into.
 */
import { expect, test } from 'vitest'
import { getReasoningSummary, splitGrowingText } from './reasoning-text'

test.each([
  ['Read\nCheck\n', 'Check', 'Read'],
  [' \n ', '', ''],
  ['One', 'One', 'One'],
])('%j reads "%s" while it grows and "%s" afterwards', (text, newest, first) => {
  expect([getReasoningSummary(text, true), getReasoningSummary(text, false)]).toEqual([newest, first])
})

test('a long thought that grows changes only its last piece', () => {
  // These are 11,890 characters. The first 8000 end inside a line and give four pieces, which end
  // at 2014, 4018, 6034 and 8000.
  const text = Array.from({ length: 500 }, (_, line) => `Line ${line} of the thought\n`).join('')
  const before = splitGrowingText(text.slice(0, 8000))
  const after = splitGrowingText(text)
  expect(after.join('')).toBe(text)
  expect(before.length).toBeGreaterThan(3)
  expect(after.slice(0, before.length - 1)).toEqual(before.slice(0, -1))
})
