/*
 * Renders the picker in a real browser with twelve copilots of the user's own while the published
 * list fails to load. Next is clicked until it disables itself, and then the last copilot is
 * chosen. Running this in both directions covers the sign of the scroll offset, which differs
 * between them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { listCopilotsByCursor } from '../../../models/hosted/copilots'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { storage } from '../../../platform/storage'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { CopilotPicker } from './copilot-picker'

vi.mock('../../../models/hosted/copilots')

const make = (name: string, count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: `${name}-${index}`, name: `${name} ${index}`, prompt: 'Help' }))
const mine = make('Copilot', 12)

beforeEach(async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  vi.spyOn(storage, 'getItem').mockResolvedValue(mine)
  vi.mocked(listCopilotsByCursor).mockRejectedValue(new Error('No service'))
})

test.each(['ltr', 'rtl'] as const)('every copilot can be reached and chosen, %s', async dir => {
  // Narrow enough that twelve items overflow the row; without overflow the two buttons would not
  // be rendered.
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
  // Smooth scrolling takes time and a page is one row's width, so polling clicks again until the
  // end is reached. Clicking a disabled button does nothing, which makes a surplus click harmless.
  const goOn = () => {
    const button = on.element() as HTMLButtonElement
    button.click()
    return button.disabled
  }
  await expect.poll(goOn).toBe(true)
  await expect.element(last).toBeInViewport()
  await last.click()
  expect(choose).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: 'Copilot-11' }))
})
