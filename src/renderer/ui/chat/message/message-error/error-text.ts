// What a failed reply says of its failure.
import { cutText } from '../../../../../shared/cut-text'
import { isHtmlResponse } from '../../../../../shared/models/call/error-bodies'
import type { Message } from '../../../../../shared/session/message'
import { translate } from '../../../../locales/translate'

export type FailedMessage = Pick<Message, 'error' | 'errorCode' | 'errorExtra' | 'aiProvider'>

/** A text above either of these is shown cut until people unfold it. */
export const MAX_CHARS = 200
export const MAX_LINES = 3

/** The service's own answer where there is one, but never a page of HTML. */
export function resolveErrorMessage({ error, errorExtra }: FailedMessage): string {
  const body = errorExtra?.responseBody
  if (!body) return error ?? ''
  const text = typeof body === 'string' ? body : JSON.stringify(body)
  if (isHtmlResponse(text)) {
    return error || translate('The server returned an error page. Please try again later.')
  }
  try {
    return JSON.stringify(JSON.parse(text), null, 2)
  } catch {
    return text
  }
}

/** One failure may have gone through several requests. */
export function resolveRequestId({ errorExtra }: FailedMessage): string | undefined {
  const requestId = errorExtra?.requestId
  if (typeof requestId !== 'string') return undefined
  const ids = requestId.split(',').map(id => id.trim())
  return [...new Set(ids)].filter(Boolean).join(', ') || undefined
}

export function resolveHttpStatusCode({ error, errorExtra }: FailedMessage): number | undefined {
  const status = errorExtra?.httpStatusCode
  if (typeof status === 'number' && status >= 400) return status
  const [, written] = /Status Code (\d{3})/.exec(error ?? '') ?? []
  return written === undefined ? undefined : Number(written)
}

export function shouldTruncate(text: string): boolean {
  return text.length > MAX_CHARS || text.split('\n').length > MAX_LINES
}

export function getTruncatedText(text: string): string {
  if (text.length > MAX_CHARS) return `${cutText(text, MAX_CHARS)}...`
  const lines = text.split('\n')
  return lines.length > MAX_LINES ? `${lines.slice(0, MAX_LINES).join('\n')}...` : text
}
