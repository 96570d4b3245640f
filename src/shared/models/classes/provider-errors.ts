// Reading what providers, the SDK and the network throw.
import { APICallError } from '@ai-sdk/provider'
import { ApiError, MidStreamApiError } from '../../errors/errors'
import { isRetryableStatusCode } from '../generation/retry-config'

/** Whether the service may answer the same request a little later. */
export function isRetryableStatusError(error: unknown): boolean {
  if (error instanceof MidStreamApiError) return false
  const status = readStatus(error)
  return status !== undefined && isRetryableStatusCode(status)
}

/** The HTTP status that a failure carries in one form or another. */
export function readStatus(error: unknown): number | undefined {
  if (typeof error !== 'object' || error === null) return undefined
  if (APICallError.isInstance(error)) return error.statusCode
  if ('statusCode' in error && typeof error.statusCode === 'number') return error.statusCode
  if (error instanceof ApiError) {
    const status = /Status Code (\d+)/.exec(error.message)?.[1]
    return status ? Number(status) : undefined
  }
  // An error record that came as an event of the stream has its status as `code`, sometimes as text.
  if (error instanceof Error || !('code' in error)) return undefined
  return /^\d{3}$/.test(String(error.code)) ? Number(error.code) : undefined
}

export function extractStreamErrorMessage(value: unknown): string {
  if (value === undefined || value === null) return 'Unknown error'
  if (typeof value !== 'object') return String(value)
  const message = readMessage(value) ?? ('error' in value ? readMessage(value.error) : undefined)
  if (message) return message
  try {
    return JSON.stringify(value) ?? String(value)
  } catch {
    return String(value) // Cycles and big integers.
  }
}

function readMessage(value: unknown): string | undefined {
  if (typeof value !== 'object' || value === null || !('message' in value)) return undefined
  return typeof value.message === 'string' && value.message ? value.message : undefined
}

const PAGE_LABELS: Record<number, string> = { 502: 'Bad Gateway', 503: 'Service Unavailable', 504: 'Gateway Timeout' }

/** Gateways answer for a service with pages of their own, which nobody should have to read as markup. */
export function describeErrorBody(status: number | undefined, body: string | undefined): string {
  if (!body) return ''
  if (!/^\s*<(!doctype|html)/i.test(body)) return body
  const label = status === undefined ? 'Server Error' : (PAGE_LABELS[status] ?? `HTTP ${status}`)
  return `${label} - The server returned an HTML error page instead of a valid response.`
}
