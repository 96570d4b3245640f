/*
 * Checks the forms of a chat's time against a clock that stands still one minute before 2025.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { formatSessionTime } from './session-time'

beforeEach(() => {
  // Months count from 0, so 11 is December.
  vi.useFakeTimers({ now: new Date(2024, 11, 31, 23, 59) })
})
afterEach(() => {
  vi.useRealTimers()
})

test.each([
  [new Date(2024, 11, 31, 9, 5), '09:05'],
  [new Date(2024, 10, 31 - 1, 9, 5), '11/30'],
  [new Date(2024, 1, 3), '02/03'],
  [new Date(2023, 11, 24), '23/12/24'],
  [new Date(2009, 11, 31, 9, 5), '09/12/31'],
])('%s is written "%s"', (date, text) => expect(formatSessionTime(date.getTime())).toBe(text))
