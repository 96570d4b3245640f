/*
 * Checks the range of drawn markers and the widths of lines with numbers worked out from rows of
 * 12 pixels.
 */
import { expect, test } from 'vitest'
import { getLineWidth, getMinimapRenderRange } from './rail-geometry'

// In the middle, 6000 / 12 = 500 is the first in view and 30 fit: from 500 - 8 up to 500 + 30 + 8.
test.each([
  ['at the top', [1000, 0, 360], [0, 38]],
  ['in the middle', [1000, 6000, 360], [492, 538]],
  ['at the end', [1000, 11_640, 360], [962, 1000]],
  ['before it is measured', [1000, 0, 0], [0, 38]],
  ['with fewer messages than before', [5, 6000, 360], [5, 5]],
] as const)(
  '%s only the markers in view and eight on each side are drawn',
  (_, [count, scrollTop, height], [start, end]) => {
    expect(getMinimapRenderRange(count, scrollTop, height)).toEqual({ start, end })
  },
)

// Marker 0 has its centre at 6. At 36, half way out, its width is 6 + 0.5² × 18 = 10.5.
test('a line is widest at the pointer, and 60 pixels away as short as any other', () => {
  expect([6, 36, 66, 600].map(pointedAt => getLineWidth(0, pointedAt))).toEqual([24, 10.5, 6, 6])
})
