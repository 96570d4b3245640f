import { expect, test } from 'vitest'
import { findPosition, MESSAGE_COUNT_OPTIONS } from './message-count-options'

test('every stop has its position; other numbers stand between theirs', () => {
  expect(MESSAGE_COUNT_OPTIONS.map(findPosition)).toEqual(MESSAGE_COUNT_OPTIONS.map((_, index) => index))
  expect([-5, 1, 150, 501].map(findPosition)).toEqual([0, 0.5, 8.5, expect.closeTo(10, 10)])
})
