/*
 * Opens the welcome dialog as any screen would and checks what the promise of openDialog yields
 * for each way out. Putting it off and pressing Escape both give undefined, and only the provider
 * button gives 'setup'.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { setRendererApplication } from '../../../platform/application'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { registerWelcome } from './register-welcome'

registerWelcome()
/**
 * A locator searches anew whenever it is used, so this one can be made before any dialog exists
 * and serves all three openings.
 */
const dialog = page.getByRole('dialog', { name: 'Parlane' })

beforeEach(async () => {
  setRendererApplication(createTestApplication())
  showOnPage(<main />)
  await expect.element(page.getByRole('main')).toBeInTheDocument()
})

test('who welcomes people hears whether they went to set up a provider', async () => {
  const open = vi.spyOn(settingsNavigation, 'navigateToSettings').mockReturnValue()
  const later = openDialog('welcome')
  await dialog.getByRole('button', { name: 'Setup later' }).click()
  expect(await later).toBeUndefined()

  const closed = openDialog('welcome')
  await expect.element(dialog.getByText('An easy-to-use AI client app')).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await userEvent.keyboard('{Escape}')
  expect(await closed).toBeUndefined()
  // Checked before the third opening, which is the one that may navigate.
  expect(open).not.toHaveBeenCalled()

  const setup = openDialog('welcome')
  await dialog.getByRole('button', { name: 'Setup Provider' }).click()
  expect(await setup).toBe('setup')
  expect(open).toHaveBeenCalledExactlyOnceWith('/provider/parlane-ai')
})
