/*
 * Pins the labels of counts and byte sizes around the edges of their units.
 */
import { expect, test } from 'vitest'
import { formatByteSize, formatCompactNumber } from './numbers'

// 999,999 is still below a million, so it is rounded in thousands and becomes 1000K.
test.each([
  [0, 'tokens', '0 tokens'],
  [999, '', '999'],
  [1500, '', '2K'],
  [999_999, '', '1000K'],
  [128_000, 'tokens', '128K tokens'],
  [2_000_000, '', '2.0M'],
])('%d %s is "%s"', (value, unit, text) => expect(formatCompactNumber(value, unit)).toBe(text))

test.each([
  [0, '0 B'],
  [1023, '1023 B'],
  [1024, '1 KB'],
  [1536, '1.5 KB'],
  [1024 ** 5, '1 PB'],
  [50 * 1024 ** 2, '50 MB'],
])('%d bytes are "%s"', (bytes, text) => expect(formatByteSize(bytes)).toBe(text))
