// What people read when the service refuses their address or their code.
import { addresses } from '../../../../shared/addresses'
import { ApiError } from '../../../../shared/errors/errors'
import { ACCOUNT_UNAVAILABLE } from '../../../locales/texts-with-addresses'
import type { Translate } from '../../../locales/translate'

export interface LoginError {
  /** The service's own name for it. */
  code?: string
  title?: string
  message: string
}

export interface LoginErrorPayload {
  error?: { code?: string; title?: string; detail?: string }
}

/** From the body of a failed answer, or from the text of an error that the service names. */
export function parseLoginRemoteErrorPayload(error: unknown): LoginErrorPayload | undefined {
  if (error instanceof ApiError && error.responseBody?.trim()) return parse(error.responseBody)
  if (!(error instanceof Error)) return undefined
  return parse(/\{[\s\S]*\}$/.exec(error.message.trim())?.[0] ?? '')
}

function parse(text: string): LoginErrorPayload | undefined {
  try {
    const value: unknown = JSON.parse(text)
    return typeof value === 'object' && value !== null ? value : undefined
  } catch {
    // A gateway on the way answers with a page or with plain text.
    return undefined
  }
}

export function getAccountUnavailablePresentation(
  payload: LoginErrorPayload | undefined,
  t: Translate,
): LoginError | undefined {
  if (payload?.error?.code !== 'account_unavailable') return undefined
  const message = t(ACCOUNT_UNAVAILABLE, { support_email: addresses.supportEmail })
  return { code: 'account_unavailable', title: t('Unable to Sign In'), message }
}

export function getSendLoginCodeErrorPresentation(error: unknown, t: Translate): LoginError {
  const payload = parseLoginRemoteErrorPayload(error)
  const { code, detail, title } = payload?.error ?? {}
  const own = error instanceof Error ? error.message.trim() : ''
  const message = detail || title || own || t('Failed to send login code')
  return getAccountUnavailablePresentation(payload, t) ?? { code, message }
}

export function getLoginCodeVerificationErrorPresentation(error: unknown, t: Translate): LoginError {
  const payload = parseLoginRemoteErrorPayload(error)
  const code = payload?.error?.code
  const message =
    code === 'invalid_verification_code'
      ? t('The verification code you entered is incorrect or has expired. Please request a new code and try again.')
      : t('Unable to verify the code right now. Please try again.')
  return getAccountUnavailablePresentation(payload, t) ?? { code, message }
}
