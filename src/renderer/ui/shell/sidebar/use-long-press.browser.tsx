/*
 * Plays a touch on a real button in the browser and checks both results of the hook: whether the
 * callback ran, and what `wasLong` says at the click.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { showOnPage } from '../../render/theme/test-page'
import { useLongPress } from './use-long-press'

const opened = vi.fn()
const clicked = vi.fn()

function Row() {
  const { handlers, wasLong } = useLongPress(opened)
  return (
    <button type="button" {...handlers} onClick={() => clicked(wasLong())}>
      Row
    </button>
  )
}

beforeEach(async () => {
  vi.clearAllMocks()
  showOnPage(<Row />)
  await expect.element(page.getByText('Row')).toBeVisible()
  // Only now, as the wait above needs real time to poll.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
afterEach(() => {
  vi.useRealTimers()
})

// Both limits are met exactly: 550 ms and 10 px still count, 549 ms or 11 px don't. The axes are
// measured apart, so 10 and -10 together give 10.
test.each([
  ['held still', 550, 0, 0, true],
  ['let go early', 549, 0, 0, false],
  ['moved a little', 550, 10, -10, true],
  ['moved down, as to scroll', 550, 0, 11, false],
  ['moved aside', 550, -11, 0, false],
])('a finger %s', (_, time, x, y, isLong) => {
  const row = page.getByText('Row').element()
  const send = (type: string, init: PointerEventInit = {}) =>
    row.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerType: 'touch', ...init }))
  send('pointerdown', { clientX: 50, clientY: 50 })
  send('pointermove', { clientX: 50 + x, clientY: 50 + y })
  vi.advanceTimersByTime(time)
  send('pointerup')
  // A timer that outlived the release would fire within this second.
  vi.advanceTimersByTime(1000)
  expect(opened).toHaveBeenCalledTimes(isLong ? 1 : 0)
  row.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  expect(clicked).toHaveBeenCalledWith(isLong)
})
