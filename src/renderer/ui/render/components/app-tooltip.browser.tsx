/*
 * Checks in a real browser when AppTooltip opens, closes and where it stands: under the mouse,
 * with keyboard focus, after a tap and beside a dialog that gives back the focus. Some tests move
 * the real pointer and press real keys, others dispatch hand-made events where the exact timing or
 * the pointer type matters. That a tooltip stays away is checked after a short wait where it could
 * still be drawn late.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { showOnPage } from '../theme/test-page'
import { AdaptiveModal } from './adaptive-modal'
import { AppTooltip } from './app-tooltip'

/**
 * A locator searches the page anew at each use, so this one serves all tests, also while no
 * tooltip is there.
 */
const tooltip = page.getByRole('tooltip')

test('a tooltip explains a disabled button too', async () => {
  showOnPage(
    <AppTooltip label="No model is chosen" openDelay={0}>
      <button type="button" disabled>
        Send
      </button>
    </AppTooltip>,
  )
  await userEvent.hover(page.getByText('Send'), { force: true })
  await expect.element(tooltip).toMatchTextContent('No model is chosen')
  await userEvent.unhover(page.getByText('Send'))
  await expect.element(tooltip).not.toBeInTheDocument()
})

// Disabling the button makes AppTooltip draw another element under another key, so the open state
// goes with the old one. The margin of 200 pixels takes the button away from the resting pointer,
// which therefore doesn't open the new one.
test('it goes when its button is shut and moves away from under the pointer', async () => {
  const send = (isRunning: boolean) => (
    <AppTooltip label="Off it goes" openDelay={0}>
      <button type="button" disabled={isRunning} style={{ marginTop: isRunning ? 200 : 0 }}>
        Send
      </button>
    </AppTooltip>
  )
  const { draw } = showOnPage(send(false))
  await userEvent.hover(page.getByText('Send'))
  await expect.element(tooltip).toBeVisible()
  draw(send(true))
  await expect.element(tooltip).not.toBeInTheDocument()
})

test('it stays away when the pointer leaves before it is drawn', async () => {
  showOnPage(
    <AppTooltip label="Off it goes" openDelay={500}>
      <button type="button">Send</button>
    </AppTooltip>,
  )
  await expect.element(page.getByText('Send')).toBeVisible()
  // React works out onPointerEnter and onPointerLeave from the bubbling pointerover and
  // pointerout. With the body as related target the pointer comes from, and goes to, a place
  // outside the button.
  const move = (type: string) => {
    const event = { pointerType: 'mouse', bubbles: true, relatedTarget: document.body }
    page.getByText('Send').element().dispatchEvent(new PointerEvent(type, event))
  }
  // Faked timers let the 500 ms pass within one turn, so the pointer leaves after the tooltip was
  // asked for but before React has drawn it. A leave that were compared with the drawn state would
  // find it closed and change nothing.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  move('pointerover')
  vi.advanceTimersByTime(500)
  move('pointerout')
  vi.useRealTimers()
  // Real time again, enough for a late drawing to show up; without it the next check could pass
  // too early.
  await new Promise(resolve => setTimeout(resolve, 100))
  await expect.element(tooltip).not.toBeInTheDocument()
})

test('the keyboard opens it, a screen reader reads it, Escape closes it', async () => {
  showOnPage(
    <AppTooltip label="Sends the message">
      <button type="button">Send</button>
    </AppTooltip>,
  )
  await expect.element(page.getByRole('button')).toBeVisible()
  // The keydown of Tab marks the focus that follows as one reached by walking, and such a focus
  // opens the tooltip without a delay.
  await userEvent.tab()
  await expect.element(page.getByRole('button')).toHaveAccessibleDescription('Sends the message')
  await userEvent.keyboard('{Escape}')
  await expect.element(tooltip).not.toBeInTheDocument()
})

function EditedMessage() {
  const [isEditing, setEditing] = useState(false)
  return (
    <>
      <AppTooltip label="Edit the message">
        <button type="button" onClick={() => setEditing(true)}>
          Edit
        </button>
      </AppTooltip>
      <AdaptiveModal opened={isEditing} onClose={() => setEditing(false)}>
        <input aria-label="Text" data-autofocus />
      </AdaptiveModal>
    </>
  )
}

test('a dialog that closes gives back the focus without opening it', async () => {
  showOnPage(<EditedMessage />)
  await userEvent.click(page.getByText('Edit'))
  await userEvent.fill(page.getByLabelText('Text'), 'some words')
  // With the pointer gone, only the returned focus could still open the tooltip.
  await userEvent.unhover(page.getByText('Edit'))
  // Neither key counts as walking, so the focus that comes back to the button opens nothing, even
  // if the browser treats it as :focus-visible after typing.
  await userEvent.keyboard('a{Escape}')
  await expect.element(page.getByText('Edit')).toHaveFocus()
  // One frame gives a tooltip opened by the focus the time to be drawn before its absence is
  // checked.
  await new Promise(requestAnimationFrame)
  await expect.element(tooltip).not.toBeInTheDocument()
})

// The huge delay rules out opening by hover, so whatever onOpenChange reports comes from the
// presses.
test('a tap opens and closes it, a click of the mouse does neither, and the button keeps its own handlers', async () => {
  const clicked = vi.fn()
  const changed = vi.fn()
  showOnPage(
    <AppTooltip label="Help" openOnTouch openDelay={1e6} onOpenChange={changed}>
      <button type="button" onClick={clicked}>
        ?
      </button>
    </AppTooltip>,
  )
  await expect.element(page.getByText('?')).toBeVisible()
  const button = page.getByText('?').element()
  const press = (pointerType: string) => {
    for (const type of ['pointerdown', 'pointerup'])
      button.dispatchEvent(new PointerEvent(type, { pointerType, bubbles: true, cancelable: true }))
    // The click must follow in the same turn: pointerup sets a timeout that forgets the tap, and a
    // later click would then be taken for one of the mouse.
    button.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
  }
  press('mouse')
  expect(changed).not.toHaveBeenCalled()
  press('touch')
  await expect.element(tooltip).toBeVisible()
  press('touch')
  await expect.element(tooltip).not.toBeInTheDocument()
  // Three presses give two changes: the mouse adds none, the first tap opens and the second
  // closes. The button's own onClick still runs each time, hence three clicks.
  expect(changed.mock.calls).toEqual([[true], [false]])
  expect(clicked).toHaveBeenCalledTimes(3)
})

test('it stands on its side of the element, also from right to left', async () => {
  showOnPage(
    <div className="grid h-60 place-items-center">
      <AppTooltip label="Help" position="right" opened>
        <button type="button">?</button>
      </AppTooltip>
    </div>,
  )
  await expect.element(tooltip).toBeVisible()
  // Polled because the box may still be moving or growing when it first becomes visible. The 4 is
  // the default offset in pixels between the button's right edge and the box; the 0 means that
  // their middles are level.
  await expect
    .poll(() => {
      const button = page.getByText('?').element().getBoundingClientRect()
      const box = tooltip.element().getBoundingClientRect()
      const middle = (rect: DOMRect) => Math.round(rect.top + rect.height / 2)
      return [Math.round(box.left - button.right), middle(box) - middle(button)]
    })
    .toEqual([4, 0])
})
