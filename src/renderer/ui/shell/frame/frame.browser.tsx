/*
 * Tests the notices, the error boundary and the sidebar's width as they are drawn in a real
 * browser. The notices are added through the same actions that the program uses and then followed
 * through time, pointer and clicks, with the timers replaced where a duration matters. The
 * boundary is given a component that fails on demand through a shared flag. The width is read from
 * a small component that prints what the hook returns.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { registerSettingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { toastActions, UNTIL_USED } from '../../../platform/ui-state/toasts'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { ErrorBoundary } from '../../render/frame/error-boundary'
import { atRest, findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { useSidebarWidth } from '../sidebar/use-sidebar-width'
import { Toasts } from './toasts'

/**
 * Replaces only the two timeout functions, so that a notice's time passes when a test says so. The
 * real ones come back when the test finishes, even if it fails, or later tests would stand still.
 */
function stopTime() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
}

test('a notice goes by itself, but not from under the pointer, and with a click elsewhere unless it can be undone', async () => {
  stopTime()
  showOnPage(
    <>
      <button type="button">Elsewhere</button>
      <Toasts />
    </>,
  )
  toastActions.add('Brief')
  toastActions.add('Read at leisure')
  // The three notices differ in what ends them: the default duration, a pointer resting on it, and
  // 8000 ms with an action.
  toastActions.add('Archived', 8000, { label: 'Undo' })
  const read = page.getByText('Read at leisure')
  await expect.element(read).toBeVisible()
  // While a real pointer moves, time goes by.
  read.element().dispatchEvent(new PointerEvent('pointerover', { bubbles: true }))
  // React derives its enter event from the one sent above, and the notice drops its timer once it
  // has been drawn again as held. Time may move on only after that.
  await atRest()
  // 2900 and 100 make 3000 ms: "Brief" is still there after the first step and gone after the
  // second, while "Archived" has 5000 ms left.
  vi.advanceTimersByTime(2900)
  await expect.element(page.getByText('Brief')).toBeVisible()
  vi.advanceTimersByTime(100)
  await expect.element(page.getByText('Brief')).not.toBeInTheDocument()
  await expect.element(read).toBeVisible()
  // The pointer press closes notices without an action when it falls outside them. "Archived" has
  // one and does not listen for it.
  await page.getByRole('button', { name: 'Elsewhere' }).click()
  await expect.element(read).not.toBeInTheDocument()
  await expect.element(page.getByRole('button', { name: 'Undo' })).toBeVisible()
})

test('the button of a notice opens its settings page and acts; a failure of that leaves no notice behind', async () => {
  const done: string[] = []
  registerSettingsNavigation(path => void done.push(`settings ${path}`))
  showOnPage(<Toasts />)
  const onClick = () => {
    done.push('clicked')
    throw new Error('no')
  }
  // Without a duration of its own this notice is removed before its action runs, so the error
  // thrown there can't keep it on the screen.
  toastActions.add('Too many chats', undefined, { label: 'Clean up', settingsPath: '/archive', onClick })
  await expect.element(page.getByText('Too many chats')).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await page.getByRole('button', { name: 'Clean up' }).click()
  expect(done).toEqual(['settings /archive', 'clicked'])
  await expect.element(page.getByText('Too many chats')).not.toBeInTheDocument()
})

test('a notice that holds the only copy of a text stays until that has been taken', async () => {
  stopTime()
  showOnPage(
    <>
      <button type="button">Elsewhere</button>
      <Toasts />
    </>,
  )
  // The first copy fails and the second succeeds. A notice that is kept until used goes only after
  // its action has come to a good end.
  const copy = vi.fn().mockRejectedValueOnce(new Error('The clipboard is busy')).mockResolvedValue(undefined)
  toastActions.add('Your edit', UNTIL_USED, { label: 'Copy', onClick: copy })
  const notice = page.getByText('Your edit')
  await expect.element(notice).toBeVisible()
  // A whole day, 86,400,000 ms, passes without effect, since such a notice starts no timer.
  vi.advanceTimersByTime(24 * 60 * 60 * 1000)
  await page.getByRole('button', { name: 'Elsewhere' }).click()
  await page.getByRole('button', { name: 'Copy' }).click()
  await expect.element(notice).toBeVisible()
  await page.getByRole('button', { name: 'Copy' }).click()
  await expect.element(notice).not.toBeInTheDocument()
  expect(copy).toHaveBeenCalledTimes(2)
})

/**
 * Read whenever the part is drawn. Changing it draws nothing by itself, so a step sets it first
 * and then presses the button or draws anew.
 */
let isBroken = true

function Part() {
  if (isBroken) throw 'Out of ink'
  return <p>Well drawn</p>
}

test('a failed part can be drawn again, and another page starts without the failure', async () => {
  // React writes errors that a boundary catches to the console; here they are expected.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const onError = vi.fn()
  const draw = (path: string) => (
    <ErrorBoundary name="part" resetKey={path} onError={onError}>
      <Part />
    </ErrorBoundary>
  )
  const screen = showOnPage(draw('/a'))
  await expect.element(page.getByText('Something went wrong!')).toBeVisible()
  // The part throws a bare string, and the boundary passes it on as an Error with that message.
  expect(onError).toHaveBeenCalledWith(new Error('Out of ink'))
  await page.getByRole('button', { name: 'Show Error' }).click()
  await expect.element(page.getByText('Error: Out of ink', { exact: true })).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])

  isBroken = false
  await page.getByRole('button', { name: 'Try Again' }).click()
  await expect.element(page.getByText('Well drawn')).toBeVisible()

  isBroken = true
  // The part fails again under "/b". Nobody presses "Try Again" before "/c", so the new key alone
  // has to clear the failure.
  screen.draw(draw('/b'))
  await expect.element(page.getByText('Something went wrong!')).toBeVisible()
  isBroken = false
  screen.draw(draw('/c'))
  await expect.element(page.getByText('Well drawn')).toBeVisible()
})

function SidebarWidth() {
  return <p>{useSidebarWidth()} pixels</p>
}

test('the sidebar is as wide as suits the window, until somebody drags it', async () => {
  showOnPage(<SidebarWidth />)
  // The steps don't fall evenly: a window of 640 gives 200, but one of 400 gives 240 again.
  for (const [width, expected] of [
    [1536, 280],
    [1300, 240],
    [900, 220],
    [640, 200],
    [400, 240],
  ] as const) {
    await page.viewport(width, 600)
    await expect.element(page.getByText(`${expected} pixels`)).toBeVisible()
  }
  // The window is still 400 wide, so 333 shows that a stored width wins over the suitable one.
  // Null gives the choice back to the window, as the store lasts beyond this test.
  uiStore.getState().setSidebarWidth(333)
  await expect.element(page.getByText('333 pixels')).toBeVisible()
  uiStore.getState().setSidebarWidth(null)
})
