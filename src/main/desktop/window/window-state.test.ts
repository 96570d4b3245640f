import { expect, test } from 'vitest'
import type { Display } from '../shell/shell'
import { getState, repairLegacyMaximizedState, validateWindowState, WindowMode, type WindowState } from './window-state'

const display = (id: string, x: number, width = 1920, height = 1080): Display => ({
  id,
  bounds: { x, y: 0, width, height },
  workArea: { x, y: 30, width, height: height - 30 },
})
const one = [display('a', 0)]
const two = [display('a', 0), display('b', 1920, 1280, 1024)]
const normal = { x: 100, y: 100, width: 800, height: 600, mode: WindowMode.Normal }

test.each<[string, Partial<WindowState>, Display[], object | null]>([
  ['keeps a good place', {}, one, { x: 100, y: 100, width: 800, height: 600 }],
  ['brings back a window far to the right', { x: 5000 }, one, { x: 1120, y: 100 }],
  ['leaves a window that hangs over the edge but can be reached', { x: 1700 }, one, { x: 1700 }],
  ['brings a window out from under the task bar', { x: -50, y: 0 }, one, { x: 0, y: 30 }],
  ['widens what is too narrow', { width: 100 }, one, { width: 280 }],
  ['shrinks what is higher than the display', { height: 3000 }, one, { y: 100, height: 1050 }],
  ['drops a state without a place', { x: undefined }, one, null],
  ['drops a state without a size', { width: 0 }, one, null],
  ['keeps a place on the second display', { x: 2000 }, two, { x: 2000 }],
  ['drops a place on a display that has gone', { x: 4000 }, two, null],
  [
    'returns to full screen on the display that it was on',
    { mode: WindowMode.Fullscreen, display: 'b' },
    two,
    { x: 1920, y: 0, width: 1024, height: 768, mode: WindowMode.Fullscreen },
  ],
])('%s', (_, change, displays, expected) => {
  const state = validateWindowState({ ...normal, ...change }, displays)
  if (expected) expect(state).toMatchObject(expected)
  else expect(state).toBeNull()
})

test.each<[string, Partial<WindowState>, object]>([
  ['a size that covers the display becomes the usual one', {}, { x: 448, y: 171, width: 1024, height: 768 }],
  ['a smaller size was the normal one', { width: 900 }, { width: 900, height: 1050 }],
  ['a newer state is right', { normalBoundsVersion: 1 }, { width: 1920, height: 1050 }],
])('of an old maximised state, %s', (_, change, expected) => {
  const old = { x: 0, y: 30, width: 1920, height: 1050, mode: WindowMode.Maximized }
  expect(repairLegacyMaximizedState({ ...old, ...change }, one)).toMatchObject({
    ...expected,
    mode: WindowMode.Maximized,
  })
})

test('opens in the usual size when nothing usable is stored', () => {
  for (const stored of [undefined, 'broken', { mode: 1 }]) {
    expect(getState({ get: () => stored }, one)).toEqual({ width: 1024, height: 768, mode: WindowMode.Normal })
  }
})
