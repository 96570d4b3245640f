/*
 * Runs `followUse` against a fake window, fake settings and a fake clock, and looks at which
 * openings reach the platform. The test keeps the callbacks that `followUse` registers and calls
 * them itself, to play a return to the window or a change of consent. Session number and last
 * visit live in the module of the session, so the steps build on each other and their order
 * matters.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { type RendererApplication, setRendererApplication } from '../application'
import { platform } from '../desktop/platform'
import { followUse } from './follow-use'

const MINUTE = 60_000

test('people open the program when they stay in its window, and begin a new session after half an hour', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const told = vi.spyOn(platform, 'trackingEvent').mockResolvedValue()
  vi.spyOn(platform, 'isWindowFocused').mockResolvedValue(true)
  let focus = () => {}
  vi.spyOn(platform, 'onWindowFocused').mockImplementation(callback => {
    focus = callback
    return () => {}
  })
  const choice = { allowReportingAndTracking: false }
  let change = (_current: object, _previous: object) => {}
  const settings = {
    getSettings: () => choice,
    flushPersistence: async () => {},
    subscribe: (listener: typeof change) => {
      change = listener
      return () => {}
    },
  } as unknown as RendererApplication['settings']
  const allow = (isAllowed: boolean) => {
    // The choice is changed in place, so the listener needs a copy of the old state; with the same
    // object twice it would see no change and return.
    const previous = { ...choice }
    choice.allowReportingAndTracking = isAllowed
    change(choice, previous)
  }
  const openings = () => told.mock.calls.filter(([name]) => name === 'app_open').map(([, fields]) => fields)
  setRendererApplication({ settings } as RendererApplication)
  onTestFinished(followUse({ settings }))

  focus()
  await vi.advanceTimersByTimeAsync(2000)
  expect(told).not.toHaveBeenCalled()

  const start = Math.floor(Date.now() / 1000)
  allow(true)
  // The focus after 500 ms starts the second anew, so the opening comes at 1500 ms and counts
  // 1000, not 1500.
  await vi.advanceTimersByTimeAsync(500)
  focus()
  await vi.advanceTimersByTimeAsync(999)
  expect(openings()).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(openings()).toEqual([{ event_category: 'engagement', session_id: start, engagement_time_msec: 1000 }])

  // Withdrawing consent clears the timer that this focus has just started.
  focus()
  allow(false)
  await vi.advanceTimersByTimeAsync(20 * MINUTE)
  expect(openings()).toHaveLength(1)
  // Only 20 minutes have passed since the last visit, so the session stays. The next focus comes
  // 31 minutes after this one, beyond the limit of 30, and begins another about 51 minutes after
  // the first.
  allow(true)
  await vi.advanceTimersByTimeAsync(31 * MINUTE)
  focus()
  await vi.advanceTimersByTimeAsync(1000)
  const [, second, third] = openings().map(fields => fields.session_id)
  expect(second).toBe(start)
  expect(third).toBeGreaterThan(start + 50 * 60)
})
