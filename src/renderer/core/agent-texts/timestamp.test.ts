/*
 * Checks the shifted clock and the sign and padding of the offset, all for one moment, 06:30 UTC.
 */
import { expect, test } from 'vitest'
import { formatTimestampWithZone } from './timestamp'

test.each([
  [480, '2024-07-17 14:30 (UTC+08:00)'],
  [-330, '2024-07-17 01:00 (UTC-05:30)'],
  [0, '2024-07-17 06:30 (UTC+00:00)'],
])('a time at an offset of %i minutes', (offset, text) => {
  expect(formatTimestampWithZone(Date.UTC(2024, 6, 17, 6, 30), offset)).toBe(text)
})
