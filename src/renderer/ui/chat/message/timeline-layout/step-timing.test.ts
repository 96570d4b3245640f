/*
 * Pins the edges of formatElapsedTime: 59,999 ms still reads "60.0s", and whole minutes drop their
 * seconds.
 */
import { expect, test } from 'vitest'
import { formatElapsedTime } from './step-timing'

test.each([
  [999, '0.0s'],
  [1000, '1.0s'],
  [12_345, '12.3s'],
  [59_999, '60.0s'],
  [60_000, '1m'],
  [125_900, '2m 5s'],
])('%i ms read %s', (milliseconds, text) => expect(formatElapsedTime(milliseconds)).toBe(text))
