/*
 * Runs the hosted service's error texts and the dialog for files that failed in a real page, and
 * clicks the words that lead elsewhere. A spy registered as the settings navigation records where
 * a click leads. Importing './file-parse-error' for its side effect registers the dialog, which
 * `openDialog` then finds by name.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { registerSettingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { openDialog } from '../components/dialogs/dialogs'
import { findAccessibilityFaults, showOnPage } from '../theme/test-page'
import './file-parse-error'
import { ParlaneAIErrorMessage } from './hosted-error-text'

// A fresh application for each test keeps settings and state from leaking into the next.
beforeEach(() => setRendererApplication(createTestApplication()))

test("the words of a hosted service's error lead where people can do something about it", async () => {
  const open = vi.fn()
  registerSettingsNavigation(open)
  showOnPage(
    <main>
      <p>
        <ParlaneAIErrorMessage errorCode={20014} model="Luna" />
      </p>
      <p>
        <ParlaneAIErrorMessage errorCode={20021} model="Luna" />
      </p>
      <p>
        <ParlaneAIErrorMessage errorCode={20011} model="Luna" trackingSource="here" />
      </p>
    </main>,
  )
  await page.getByRole('button', { name: 'Settings' }).click()
  await page.getByRole('button', { name: 'ParlaneAI models' }).click()
  // The first link carries no path and opens the settings as such; the second names its page.
  expect(open.mock.calls).toEqual([[undefined], ['/parlane-ai']])
  // The stub keeps a real browser from opening and records the address.
  const browse = vi.spyOn(platform, 'openLink').mockResolvedValue()
  await page.getByRole('link', { name: 'ParlaneAI Service' }).click()
  // The language segment may be any code, while the end must repeat the `trackingSource` given
  // above.
  expect(browse.mock.lastCall?.[0]).toMatch(
    /\/redirect_app\/advanced_file_processing\/[\w-]+\?utm_source=app&utm_content=here$/,
  )
})

// The rows take different branches of the dialog. 'the ai_provider_error' contains blanks, yet the
// list of known failures is asked first, so it isn't shown as it stands. The API key sentence
// matches nothing and is shown word for word; 'anything_else' has no blanks and gets the general
// advice.
test.each([
  ['local_parser_pdf_password_protected', /Remove the password/],
  ['the ai_provider_error', 'Indexing failed. Continue'],
  ['missing token for rerank provider: parlane-ai', /upload a smaller attachment instead/],
  ['model_not_support_file_2', /^The current model API .* download Parlane Desktop App/],
  ['anything_else', /use a different file format/],
  ['Incorrect API key provided', 'Incorrect API key provided'],
])('the dialog explains "%s"', async (errorCode, explanation) => {
  showOnPage(<main />)
  await expect.element(page.getByRole('main')).toBeInTheDocument()
  // 'long ' forty times makes 200 characters before the ending, so the name has to wrap within the
  // dialog.
  const closed = openDialog('file-parse-error', { errorCode, fileName: `${'long '.repeat(40)}.pdf` })
  const dialog = page.getByRole('dialog', { name: 'File Processing Error' })
  await expect.element(dialog.getByText(explanation)).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await dialog.getByRole('button', { name: 'Close' }).last().click()
  // Settles only if closing the dialog also resolves it; otherwise the test runs into its time
  // limit.
  await closed
})

test('words of the dialog lead to the settings that they name, and the dialog closes', async () => {
  const open = vi.fn()
  registerSettingsNavigation(open)
  showOnPage(<main />)
  await expect.element(page.getByRole('main')).toBeInTheDocument()
  // Without a `fileName` the dialog leaves out the line that names the file.
  const closed = openDialog('file-parse-error', { errorCode: 'mineru_api_token_required' })
  await page.getByRole('button', { name: 'Settings' }).click()
  await closed
  expect(open).toHaveBeenCalledExactlyOnceWith('/document-parser')
})

test('who needs the hosted service for a file is led to the sign-in', async () => {
  const open = vi.fn()
  registerSettingsNavigation(open)
  showOnPage(<main />)
  await expect.element(page.getByRole('main')).toBeInTheDocument()
  void openDialog('file-parse-error', { errorCode: 'parser_sign_in_required' })
  await page.getByRole('button', { name: 'Sign in to ParlaneAI' }).click()
  expect(open).toHaveBeenCalledExactlyOnceWith('/parlane-ai')
  // Asks again until the dialog is gone, since it may still be fading away after the click.
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})
