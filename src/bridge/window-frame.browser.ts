/*
 * Checks in a real browser that a drag begun while the earlier one is still finishing neither
 * disturbs it nor gets lost. The fake invoke notes each call in told and leaves its promise open
 * until the test takes the resolver out of answers, so the test decides how far each drag has
 * come.
 */
import { expect, test } from 'vitest'
import type { Connection } from './connection'
import { replaceFrame } from './window-frame'

/** What the main process is told, which answers each call when the test says so. */
const told: string[] = []
const answers: (() => void)[] = []
const invoke = (...call: unknown[]) => {
  told.push(call.join(' '))
  return new Promise<void>(resolve => answers.push(resolve))
}
replaceFrame({ invoke: invoke as Connection['invoke'], on: () => () => {} })

const bar = Object.assign(document.createElement('div'), { textContent: 'title' })
bar.dataset.titlebar = ''
document.body.append(bar)

function point(type: string, x: number): void {
  const event = new PointerEvent(type, { screenX: x, bubbles: true, pointerId: 1 })
  bar.dispatchEvent(event)
}

test('a window that is dragged again at once follows the second drag, though the first one is still being done', async () => {
  document.documentElement.setPointerCapture = () => {} // no real pointer is down
  point('pointerdown', 0)
  answers.shift()?.()
  point('pointermove', 10)
  point('pointerup', 10)
  await expect.poll(() => told).toEqual(['frame:grab  0 0', 'frame:drag 10 0'])
  point('pointerdown', 10)
  point('pointermove', 30)
  point('pointerup', 30)
  expect(told.slice(2)).toEqual(['frame:grab  10 0'])
  answers.shift()?.()
  // Frames in which the second drag could send its place too early: it has to wait until its own
  // grab is answered.
  for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
  expect(told.slice(3)).toEqual([])
  answers.shift()?.()
  await expect.poll(() => told.slice(3)).toEqual(['frame:drag 30 0'])
})
