/*
 * Runs the hotkey page in a real browser against a test application. The first test gives two
 * actions the same keys and takes them away again, watching the marks and the stored settings; the
 * second makes the platform report a key as taken and expects the notice to go once another is
 * chosen.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { HotkeySettings } from './hotkey-settings'

const row = (name: string) => page.getByRole('row', { name })
/**
 * Looked up afresh at each use, so one locator serves before and after the changes.
 */
const marks = page.getByRole('img', { name: 'Another action has the same keys.' })

async function choose(action: string, keys: string) {
  await row(action).getByRole('button').click()
  await page.getByRole('menuitem', { name: keys, exact: true }).click()
  // Without this wait, the next call could still find the items of the menu that is closing.
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument()
}

beforeEach(async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
})

test('actions that share their keys are marked, those without any are not', async () => {
  showOnPage(<HotkeySettings />)
  await expect.element(row('Navigate to the Specific Conversation')).toMatchTextContent(/Ctrl1-9$/)
  expect(marks.elements()).toEqual([])
  await choose('Send Without Generating Response', '⏎')
  // Two, because both actions that share the keys are marked, not only the one just changed.
  await expect.poll(() => marks.elements().length).toBe(2)
  expect(await findAccessibilityFaults()).toEqual([])
  await choose('Send Without Generating Response', 'None')
  // The row is found by the label of its button, keys included: "Send" alone would also match the
  // row of the action without a response.
  await choose('Send: ⏎', 'None')
  await expect.poll(() => marks.elements().length).toBe(0)
  const { shortcuts } = rendererApplication.settings.getSettings()
  expect(shortcuts).toMatchObject({ inputBoxSendMessage: '', inputBoxSendMessageWithoutResponse: '', newChat: 'mod+n' })
})

test('a key that another program holds says so, until one is chosen that is free', async () => {
  // Answers by the keys it is given, so the notice can only go away if the new choice reaches the
  // platform.
  vi.spyOn(platform, 'ensureShortcutConfig').mockImplementation(async ({ quickToggle }) =>
    quickToggle === 'Alt+`' ? 'taken' : 'works',
  )
  showOnPage(<HotkeySettings />)
  const problem = page.getByText('Another program uses these keys.')
  await expect.element(problem).toBeVisible()
  await choose('Show/Hide', 'Ctrl Space')
  await expect.element(problem).not.toBeInTheDocument()
})
