/*
 * Checks in a real browser what the two notices say and where their buttons lead. The card is
 * drawn once for each row of a table of tool names and error codes, the Bash notice once, and both
 * tests end with an accessibility check of the page.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { addresses } from '../../../../../shared/addresses'
import { createTestApplication } from '../../../../application/test-application'
import { setRendererApplication } from '../../../../platform/application'
import { platform } from '../../../../platform/desktop/platform'
import { registerSettingsNavigation } from '../../../../platform/ui-state/settings-navigation'
import { findAccessibilityFaults, showOnPage } from '../../../render/theme/test-page'
import { BashNotAvailableNotice } from './bash-not-available-notice'
import { ToolUnavailableCard } from './tool-unavailable-card'

// A new application for each test keeps the state of one from reaching the next.
beforeEach(() => setRendererApplication(createTestApplication()))

// Columns are tool name, error code, title, button to click, explanation and number of buttons.
// Rows one and three share code 20024 but differ in tool, which shows that the code alone does not
// bring up the sign-in text.
test.each([
  [
    'web_search',
    20024,
    'Web Search was not run: sign in to use ParlaneAI Search',
    'Sign in to ParlaneAI',
    undefined,
    2,
  ],
  ['web_search', 20023, 'Web Search could not run', undefined, /No search results found/, 1],
  ['parse_link', 20024, 'Web Search could not run', undefined, 'Please log in to ParlaneAI first', 0],
])('%s that fails with %i says "%s"', async (toolName, errorCode, title, button, explanation, buttons) => {
  await page.viewport(320, 600)
  // Has to be registered before the click, which reaches it through the shared settings
  // navigation.
  const open = vi.fn()
  registerSettingsNavigation(open)
  showOnPage(<ToolUnavailableCard toolLabel="Web Search" toolName={toolName} errorCode={errorCode} />)
  const card = page.getByRole('status')
  await expect.element(card.getByText(title)).toBeVisible()
  if (explanation) await expect.element(card.getByText(explanation)).toBeVisible()
  if (button) {
    await card.getByRole('button', { name: button }).click()
    expect(open).toHaveBeenCalledOnce()
  }
  // The card itself draws either two buttons or none, so the single one in the second row comes
  // from the error text inside it.
  expect(card.getByRole('button').elements()).toHaveLength(buttons)
  expect(await findAccessibilityFaults()).toEqual([])
})

test('whoever lacks Bash is led to both ways to get it', async () => {
  await page.viewport(320, 600)
  showOnPage(<BashNotAvailableNotice />)
  // Replaces the opener before the clicks, so no page is really opened. Spying after drawing is
  // early enough because the notice looks up openLink at the click.
  const browse = vi.spyOn(platform, 'openLink').mockResolvedValue()
  await page.getByRole('button', { name: 'Download Git Bash' }).click()
  await page.getByRole('button', { name: 'How to install WSL2' }).click()
  expect(browse.mock.calls).toEqual([[addresses.gitForWindowsPage], [addresses.wslGuide]])
  expect(await findAccessibilityFaults()).toEqual([])
})
