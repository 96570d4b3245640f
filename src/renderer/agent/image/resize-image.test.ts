/*
 * Covers both limits: 4000 × 3000 becomes 1568 × 1176, then just under 1024 × 768, rounded down.
 */
import { expect, test } from 'vitest'
import { calculateImageResizeSize } from './resize-image'

test.each([
  [4000, 3000, 1023, 767],
  [2000, 2000, 768, 768],
  [1000, 500, 1000, 500],
  [100000, 10, 1568, 1],
])('%i × %i becomes %i × %i', (width, height, newWidth, newHeight) => {
  expect(calculateImageResizeSize(width, height)).toEqual({ width: newWidth, height: newHeight })
})
