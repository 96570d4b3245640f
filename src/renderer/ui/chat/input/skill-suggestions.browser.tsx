// People name a skill in their message without knowing its name by heart.
import { QueryClientProvider } from '@tanstack/react-query'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { InputBox } from './input-box'

/**
 * Locators search the page at each use, so the tests can share them and they follow the list as it
 * changes.
 */
const field = page.getByTestId('message-input')
const text = () => (field.element() as HTMLTextAreaElement).value
const options = page.getByRole('option')
/**
 * The bold part of an option holds the slash and the name, which keeps the long description out of
 * the comparison.
 */
const names = () => options.elements().map(option => option.querySelector('b')?.textContent)

async function showBox(appearance = {}) {
  // Fourteen names, from skill-0 to skill-11, then "pdf" and "hidden". The last one is left out of
  // the enabled names below, so the list must not offer it.
  const skills = Array.from({ length: 12 }, (_, index) => `skill-${index}`).concat('pdf', 'hidden')
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  const { settings, queryClient } = rendererApplication
  settings.updateSettings({ skills: { ...settings.getSettings().skills, enabledSkillNames: skills.slice(0, -1) } })
  // Repeated twenty times, the description is far too long for one line, so the layout is tried
  // with text that has to be cut.
  const describe = (name: string) => ({ name, description: `What ${name} does. `.repeat(20) })
  vi.spyOn(platform, 'discoverSkills').mockResolvedValue(skills.map(describe) as never)
  const onSubmit = vi.fn(async () => {})
  const model = { provider: 'orvenna', modelId: 'gpt-6-luna' }
  showOnPage(
    <QueryClientProvider client={queryClient}>
      <div className="fixed inset-x-0 bottom-0">
        <InputBox sessionId={crypto.randomUUID()} model={model} onSelectModel={() => {}} onSubmit={onSubmit} />
      </div>
    </QueryClientProvider>,
    appearance,
  )
  // The keyboard calls of the tests go to whatever has the focus, so the field must have it first.
  await field.click()
  return onSubmit
}

test('the keys of the field choose one, and send again once the list is gone', async () => {
  await page.viewport(900, 700)
  const onSubmit = await showBox()
  await userEvent.keyboard('Use /')
  // A slash alone fits all 13 enabled skills, of which the first eight are offered.
  await expect.poll(names).toEqual(Array.from({ length: 8 }, (_, index) => `/skill-${index}`))
  // Going up from the first wraps to the eighth, which has to be scrolled into view. Two steps
  // down then lead to the first and the second, so Enter takes skill-1.
  await userEvent.keyboard('{ArrowUp}')
  await expect.element(page.getByRole('option', { selected: true })).toBeInViewport({ ratio: 1 })
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}')
  expect(text()).toBe('Use /skill-1 ')
  // The list used up the Enter, so it didn't reach the sending.
  expect(onSubmit).not.toHaveBeenCalled()

  // Capitals don't matter for the match, and choosing replaces the "/PD" that was typed.
  await userEvent.keyboard('and /PD')
  await expect.poll(names).toEqual(['/pdf'])
  await options.click()
  // Typing goes on without another click, which shows that choosing with the mouse left the focus
  // in the field.
  await userEvent.keyboard('too, not /hid')
  expect(text()).toBe('Use /skill-1 and /pdf too, not /hid')
  expect(names()).toEqual([])

  await field.fill('/s')
  await expect.poll(() => names().length).toBe(8)
  // After Escape the list stays closed as long as the same name is being typed, although "/sk"
  // would fit as well. The next Enter therefore sends.
  await userEvent.keyboard('{Escape}k')
  expect(names()).toEqual([])
  await userEvent.keyboard('{Enter}')
  expect(onSubmit).toHaveBeenCalledOnce()
})

test.each([
  [280, { colorScheme: 'dark', dir: 'rtl' }],
  [900, { colorScheme: 'light' }],
] as const)('everybody can read them, %i wide, %o', async (width, appearance) => {
  await page.viewport(width, 500)
  await showBox(appearance)
  await userEvent.keyboard('/')
  await expect.poll(() => names().length).toBe(8)
  expect(await findAccessibilityFaults()).toEqual([])
  const { left, right, top } = page.getByRole('listbox').element().getBoundingClientRect()
  // The list may reach past neither side, even at a width of 280, and must leave 8 pixels free
  // above it.
  expect([left >= 0, right <= width, top >= 8]).toEqual([true, true, true])
})
