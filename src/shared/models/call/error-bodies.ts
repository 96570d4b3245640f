// What the body of a failed answer says.
import { ApiError } from '../../errors/errors'

const httpStatusMessages: Readonly<Record<number, string>> = {
  400: 'Bad Request',
  401: 'Unauthorized',
  403: 'Forbidden',
  404: 'Not Found',
  408: 'Request Timeout',
  429: 'Too Many Requests',
  500: 'Internal Server Error',
  502: 'Bad Gateway',
  503: 'Service Unavailable',
  504: 'Gateway Timeout',
}

export function isHtmlResponse(body: string): boolean {
  return /^\s*<(?:!doctype|html)/i.test(body)
}

/** Nobody wants to read the markup of an error page: its status says the same. */
export function sanitizeResponseBody(status: number, body: string): string {
  return isHtmlResponse(body) ? (httpStatusMessages[status] ?? 'HTTP Error') : body
}

/** The `error` record of the hosted service's answers. */
export function getParlaneErrorPayload(body: string): Readonly<Record<string, unknown>> | undefined {
  const { error } = parseJsonOrEmpty(body)
  return typeof error === 'object' && error !== null ? { ...error } : undefined
}

export function getParlaneErrorCode(body: string): string | undefined {
  return textOrNothing(getParlaneErrorPayload(body)?.code)
}

export function getParlaneRequestId(body: string, headers: Headers): string | undefined {
  return headers.get('x-request-id') || textOrNothing(getParlaneErrorPayload(body)?.request_id)
}

/** Trying again does not help: the account itself was refused. */
export function isAccountUnavailableError(error: unknown): boolean {
  const text = error instanceof ApiError ? error.responseBody : error instanceof Error ? error.message : ''
  return getParlaneErrorCode(text ?? '') === 'account_unavailable'
}

export function parseJsonOrEmpty(text: string): Readonly<Record<string, unknown>> {
  try {
    const value: unknown = JSON.parse(text)
    return typeof value === 'object' && value !== null ? { ...value } : {}
  } catch {
    // Bodies of failed answers are often plain text.
    return {}
  }
}

function textOrNothing(value: unknown): string | undefined {
  return typeof value === 'string' && value ? value : undefined
}
