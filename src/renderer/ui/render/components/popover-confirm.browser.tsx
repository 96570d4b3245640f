/*
 * Tests the bubble from opening to confirming, mostly with the keyboard. The trigger's own handler
 * and `onConfirm` are counted apart, which shows that a press on the trigger alone confirms
 * nothing.
 */
import { Button } from '@mantine/core'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { findAccessibilityFaults, showOnPage } from '../theme/test-page'
import { PopoverConfirm } from './popover-confirm'

const bubble = page.getByRole('dialog')
const trigger = page.getByRole('button', { name: 'Clear' })

test('only the button in the bubble does it, once, with the keyboard alone', async () => {
  const [press, confirm] = [vi.fn(), vi.fn()]
  showOnPage(
    <>
      <PopoverConfirm title="Forget everything?" onConfirm={confirm} confirmButtonText="Clear all">
        <Button onClick={press}>Clear</Button>
      </PopoverConfirm>
      <Button>Next</Button>
    </>,
  )
  await trigger.click()
  await expect.element(bubble.getByText('Forget everything?')).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await expect.element(bubble.getByRole('button', { name: 'Clear all' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(bubble).not.toBeInTheDocument()
  await expect.element(trigger).toHaveFocus()
  expect(confirm).not.toHaveBeenCalled()

  await userEvent.keyboard('{Enter}')
  await expect.element(bubble.getByRole('button', { name: 'Clear all' })).toHaveFocus()
  // The first Enter confirms and the second follows at once. Whether it meets the closing bubble
  // or the trigger, which has the focus back, it must neither confirm again nor open the bubble
  // anew.
  await userEvent.keyboard('{Enter}{Enter}')
  await expect.element(bubble).not.toBeInTheDocument()
  expect(confirm).toHaveBeenCalledOnce()
  // Once for the click and once for the Enter that opened the bubble again.
  expect(press).toHaveBeenCalledTimes(2)
})

// Plain text can't be given a click handler, so it is drawn without a bubble.
test('what is no element stays as it is', async () => {
  showOnPage(<PopoverConfirm title="Sure?">Clear</PopoverConfirm>)
  await page.getByText('Clear').click()
  expect(bubble.query()).toBeNull()
})
