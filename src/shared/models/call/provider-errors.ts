// Turns what providers, the SDK and the network throw into the program's own errors.
import { APICallError } from '@ai-sdk/provider'
import { RetryError } from 'ai'
import { cutText } from '../../cut-text'
import { ApiError, BaseError, MidStreamApiError } from '../../errors/errors'
import { isRetryableStatusCode } from '../generation/retry-config'
import { isHtmlResponse } from './error-bodies'
import { extractStreamErrorMessage } from './error-message'

/** The text is kept with the message, and each save of the chat would carry a body of many megabytes. */
const LONGEST_TEXT = 20_000

interface Provider {
  name: string
  /** Keys and tokens: a text that quotes one is shown without it. */
  secrets: readonly (string | undefined)[]
}

/** The failure as the user may read it, without keys and without markup. */
export function toProgramError(error: unknown, provider: Provider): Error {
  const hide = (text: string) => cutText(hideSecrets(text, provider.secrets), LONGEST_TEXT)
  if (RetryError.isInstance(error)) return toProgramError(error.lastError, provider)
  if (APICallError.isInstance(error)) {
    // What the connection itself reports says more than what the SDK makes of it.
    if (error.cause instanceof BaseError) return toProgramError(error.cause, provider)
    const body = describeErrorBody(error.statusCode, error.responseBody)
    return new ApiError(`Error from ${provider.name}`, hide(body), error.statusCode)
  }
  // The SDK's gateway puts an error of its own around every failed call.
  if (error instanceof Error && APICallError.isInstance(error.cause)) return toProgramError(error.cause, provider)
  if (error instanceof BaseError) {
    error.message = hide(error.message)
    if (error instanceof ApiError && error.responseBody) {
      error.responseBody = hide(describeErrorBody(readStatus(error), error.responseBody))
    }
    return error
  }
  return new ApiError(`Error from ${provider.name}: ${hide(extractStreamErrorMessage(error))}`)
}

/** Whether the service may answer the same request a little later. */
export function isRetryableStatusError(error: unknown): boolean {
  if (error instanceof MidStreamApiError) return false
  const status = readStatus(error)
  return status !== undefined && isRetryableStatusCode(status)
}

/** Gateways answer for a service with pages of their own, which nobody should have to read as markup. */
export function describeErrorBody(status: number | undefined, body: string | undefined): string {
  if (!body || !isHtmlResponse(body)) return body ?? ''
  const label = status === undefined ? 'Server Error' : (PAGE_LABELS[status] ?? `HTTP ${status}`)
  return `${label} - The server returned an HTML error page instead of a valid response.`
}

const PAGE_LABELS: Readonly<Record<number, string>> = {
  502: 'Bad Gateway',
  503: 'Service Unavailable',
  504: 'Gateway Timeout',
}

/** Short ones are no secrets, and their letters stand in any text: local servers take "x" for a key. */
export function hideSecrets(text: string, secrets: readonly (string | undefined)[]): string {
  return secrets.reduce<string>(
    (shown, secret) => (secret && secret.length > 7 ? shown.replaceAll(secret, '***') : shown),
    text,
  )
}

/** The HTTP status that a failure carries in one form or another. */
function readStatus(error: unknown): number | undefined {
  if (typeof error !== 'object' || error === null) return undefined
  if ('statusCode' in error && typeof error.statusCode === 'number') return error.statusCode
  // An error record that came as an event of the stream has its status as `code`, sometimes as text.
  if (error instanceof Error || !('code' in error)) return undefined
  return /^\d{3}$/.test(String(error.code)) ? Number(error.code) : undefined
}
