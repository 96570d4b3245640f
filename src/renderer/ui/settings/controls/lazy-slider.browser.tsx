/*
 * Drives a LazySlider with real layout in a browser: a drag has to move the thumb at once but
 * report a single value on release, and an arrow key has to report its step too.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { showOnPage } from '../../render/theme/test-page'
import { LazySlider } from './lazy-slider'

const stored = vi.fn()

/**
 * Keeps the value as an owner would. If it didn't, the thumb would fall back to 14 after the drag
 * and the arrow key would lead to 13.
 */
function FontSize() {
  const [size, setSize] = useState(14)
  const store = (next: number) => {
    stored(next)
    setSize(next)
  }
  return <LazySlider thumbLabel="Font Size" min={10} max={22} value={size} onChange={store} />
}

test('dragging across several values reports the last one, once', async () => {
  showOnPage(<FontSize />)
  const thumb = page.getByRole('slider', { name: 'Font Size' })
  await expect.element(thumb).toHaveAttribute('aria-valuenow', '14')
  const track = thumb.element().parentElement as HTMLElement
  const { left, width, top } = track.getBoundingClientRect()
  // Turns a value into a place on the track. The range from 10 to 22 spans 12, so 16 lies at (16 -
  // 10) / 12, half of the width.
  const move = (type: string, value: number) =>
    track.dispatchEvent(
      new MouseEvent(type, {
        bubbles: true,
        cancelable: true,
        clientX: left + ((value - 10) / 12) * width,
        clientY: top + 2,
      }),
    )

  move('mousedown', 14)
  for (const value of [16, 18, 20]) move('mousemove', value)
  // Waiting for the thumb first makes sure that the drag was handled before the next line finds
  // nothing stored.
  await expect.element(thumb).toHaveAttribute('aria-valuenow', '20')
  expect(stored).not.toHaveBeenCalled()
  move('mouseup', 20)
  // Compares the whole list of calls, so a report of 16 or 18, or a second one of 20, would fail.
  await expect.poll(() => stored.mock.calls).toEqual([[20]])

  await userEvent.tab()
  await userEvent.keyboard('{ArrowLeft}')
  await expect.element(thumb).toHaveAttribute('aria-valuenow', '19')
  expect(stored).toHaveBeenLastCalledWith(19)
})
