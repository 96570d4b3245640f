/*
 * Runs the login view in a real browser, with the two calls to the hosted service replaced by
 * prepared answers. Before each test the view is rendered anew and its dialog opened, so a test
 * starts at the address field. The tests follow a complete login by keyboard, an answer that
 * arrives after the dialog was closed, and the refusal of a closed account.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { ApiError } from '../../../../shared/errors/errors'
import { createTestApplication } from '../../../application/test-application'
import { loginOrSignupWithEmailCode, sendEmailLoginCode } from '../../../models/hosted/account'
import { setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { LoginView } from './login-view'

// With spy the module keeps its functions but makes them replaceable; beforeEach then gives both
// login calls a prepared answer.
vi.mock('../../../models/hosted/account', { spy: true })

/**
 * Builds the error with a JSON body, the place where parseLoginRemoteErrorPayload looks first for
 * the service's code.
 */
const refuse = (status: number, code: string) =>
  new ApiError(`Status Code ${status}`, JSON.stringify({ error: { code } }), status)
const tokens = { accessToken: 'a', refreshToken: 'r' }
const email = page.getByTestId('account-email')
const code = page.getByTestId('account-code')
const send = page.getByTestId('account-send-code')
const saveAuthTokens = vi.fn(async () => {})

beforeEach(async () => {
  setRendererApplication(createTestApplication())
  vi.mocked(sendEmailLoginCode).mockReset().mockResolvedValue({ result: 'sent' })
  vi.mocked(loginOrSignupWithEmailCode).mockReset().mockResolvedValue(tokens)
  saveAuthTokens.mockClear()
  showOnPage(
    <main>
      <LoginView language="zh-Hans" saveAuthTokens={saveAuthTokens} />
    </main>,
  )
  await page.getByTestId('account-login').click()
})
afterEach(() => vi.restoreAllMocks())

/**
 * Ends only when the code field has the focus, which means that the second step is open and typing
 * lands there.
 */
async function getCode(address = 'ann@example.com') {
  await email.fill(address)
  await userEvent.keyboard('{Enter}')
  await expect.element(code).toHaveFocus()
}

test('an address, a code, and people are in: with the keyboard alone', async () => {
  await expect.element(email).toHaveFocus()
  await userEvent.keyboard('ann@example{Enter}')
  await expect.element(page.getByText('Please enter a valid email address')).toBeVisible()
  expect(sendEmailLoginCode).not.toHaveBeenCalled()
  // Continues the refused address in place, which works only if the field kept its focus and text.
  await userEvent.keyboard('.com{Enter}')
  await expect.element(code).toHaveFocus()
  expect(sendEmailLoginCode).toHaveBeenCalledExactlyOnceWith({ email: 'ann@example.com', lang: 'zh' })
  // A second may have passed before the check, hence 60 or 59.
  await expect.element(send).toMatchTextContent(/Resend in (60|59)s/)
  await expect.element(send).toBeDisabled()
  expect(await findAccessibilityFaults()).toEqual([])

  // Only the next call is refused; the one after it gets the tokens from beforeEach again.
  vi.mocked(loginOrSignupWithEmailCode).mockRejectedValueOnce(refuse(400, 'invalid_verification_code'))
  // The digits are 1234567, of which the field keeps 123456. The sixth one submits, and the 7 must
  // neither change the code nor cause a second call.
  await userEvent.keyboard('12-34 5x67')
  await expect.element(page.getByText('The verification code you entered is incorrect')).toBeVisible()
  await expect.element(code).toHaveValue('123456')
  expect(loginOrSignupWithEmailCode).toHaveBeenCalledExactlyOnceWith({ email: 'ann@example.com', code: '123456' })

  // The same digit again counts as another attempt.
  await userEvent.keyboard('{Backspace}6')
  // Polled because the submission starts from an effect. The nested list stands for one call with
  // one argument.
  await expect.poll(() => saveAuthTokens.mock.calls).toEqual([[tokens]])
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('who closes the dialog is not signed in by an answer that comes later', async () => {
  let answer = (_: typeof tokens) => {}
  // Leaves the verification pending until the test itself calls answer, which the promise's
  // executor has replaced at once.
  vi.mocked(loginOrSignupWithEmailCode).mockReturnValue(new Promise(resolve => (answer = resolve)))
  await getCode()
  await userEvent.keyboard('123456')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  // By now reset has raised the attempt counter, so verifyCode returns before it reaches
  // onLoginSuccess.
  answer(tokens)
  await page.getByTestId('account-login').click()
  await expect.element(email).toHaveValue('ann@example.com')
  // The plain label shows that closing also stopped the countdown.
  await expect.element(send).toMatchTextContent('Send Code')
  await expect.element(code).toBeDisabled()
  expect(saveAuthTokens).not.toHaveBeenCalled()
})

test('a closed account is told where it can write to', async () => {
  vi.mocked(sendEmailLoginCode).mockRejectedValue(refuse(403, 'account_unavailable'))
  const open = vi.spyOn(platform, 'openLink').mockResolvedValue()
  await email.fill('ann@example.com')
  await send.click()
  await expect.element(page.getByText('Unable to Sign In')).toBeVisible()
  // The address is a button of its own within the message, so it can be found by its role.
  await page.getByRole('button', { name: /^support@/ }).click()
  expect(open.mock.lastCall?.[0]).toMatch(/^mailto:support@/)
})
