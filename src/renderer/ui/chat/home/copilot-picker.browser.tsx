import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { storage } from '../../../platform/storage'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { CopilotPicker } from './copilot-picker'

const names = Array.from({ length: 12 }, (_, index) => `Copilot ${index}`)

test.each(['ltr', 'rtl'] as const)('every copilot can be reached and chosen, %s', async dir => {
  vi.spyOn(storage, 'getItem').mockResolvedValue(names.map(name => ({ id: name, name, prompt: 'Help' })))
  await page.viewport(700, 400)
  const choose = vi.fn()
  showOnPage(
    <div dir={dir}>
      <CopilotPicker onSelect={choose} />
    </div>,
    { dir },
  )
  const back = page.getByRole('button', { name: 'Previous' })
  const on = page.getByRole('button', { name: 'Next' })
  await expect.element(back).toBeDisabled()
  expect(await findAccessibilityFaults()).toEqual([])
  const last = page.getByRole('button', { name: 'Copilot 11' })
  await expect.element(last).not.toBeInViewport()
  await on.click()
  await expect.element(back).toBeEnabled()
  const goOn = () => {
    const button = on.element() as HTMLButtonElement
    button.click()
    return button.disabled
  }
  await expect.poll(goOn).toBe(true)
  await expect.element(last).toBeInViewport()
  await last.click()
  expect(choose).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: 'Copilot 11' }))
})
