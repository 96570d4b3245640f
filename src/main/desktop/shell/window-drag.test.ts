/*
 * Checks `dragTo` with one window and a pointer that moves by a given distance, for moving,
 * resizing and stopping at the smallest size.
 */
import { expect, test } from 'vitest'
import { type Drag, dragTo } from './window-drag'

const start = { x: 100, y: 100, width: 400, height: 500 }

// At the left edge, 300 to the right would leave a width of 100. It stops at 280, and x becomes
// 100 + 400 - 280 = 220, so the right edge stays at 500.
test.each<[string, Drag['edge'], number, number, object]>([
  ['the title bar moves the window', '', 30, -20, { x: 130, y: 80, width: 400, height: 500 }],
  ['the right corner makes it larger', 'se', 30, 20, { x: 100, y: 100, width: 430, height: 520 }],
  ['the left corner keeps the opposite one in place', 'nw', 50, 30, { x: 150, y: 130, width: 350, height: 470 }],
  ['the left edge stops at the smallest width', 'w', 300, 0, { x: 220, y: 100, width: 280, height: 500 }],
  ['the upper edge stops at the smallest height', 'n', 0, 300, { x: 100, y: 150, width: 400, height: 450 }],
])('%s', (_, edge, right, down, expected) => {
  const drag = { start, edge, pointer: { x: 500, y: 500 } }
  expect(dragTo(drag, 500 + right, 500 + down, { width: 280, height: 450 })).toEqual(expected)
})
