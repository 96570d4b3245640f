// Requests to the service of the program's maker, which tells its failures by code.
import { addresses } from '../addresses'
import { ApiError, type BaseError, NetworkError } from '../errors/errors'
import { ParlaneAIAPIError } from '../errors/hosted-service-errors'
import { serializeHeaders } from '../requests/direct-request'
import {
  getParlaneErrorCode,
  getParlaneRequestId,
  isAccountUnavailableError,
  sanitizeResponseBody,
} from './call/error-bodies'
import type { HostedServiceFetch } from './call/model-dependencies'
import { openConnection, originOf } from './connection'
import { isRetryableStatusCode } from './generation/retry-config'

const RETRY_DELAY_MS = 500

export interface PlatformInfo {
  type: string
  platform: string
  os: string
  version: string
}

/** By which the service tells builds apart that are handed out in different ways. */
const BUILD_CHANNEL = 'official'

export function getParlaneAPIOrigin(): string {
  return addresses.apiOrigin
}

export function getParlaneHeaders({ platform, type, os, version }: PlatformInfo): Record<string, string> {
  return {
    'PARLANE-PLATFORM': platform,
    'PARLANE-PLATFORM-TYPE': type,
    'PARLANE-OS': os,
    'PARLANE-VERSION': version,
    'PARLANE-CHANNEL': BUILD_CHANNEL,
  }
}

/** Whole origins are compared: an address that only begins like one of ours belongs to somebody else. */
export function isParlaneAPI(url: string | URL | Request): boolean {
  const { apiOrigin, siteOrigin, alternateApiOrigin, lastApiOrigin } = addresses
  const origin = originOf(addressOf(url))
  return [apiOrigin, siteOrigin, alternateApiOrigin, lastApiOrigin].some(own => originOf(own) === origin)
}

/** Requests follow no redirect: keys stand in their bodies, too. */
export function createAfetch(
  platform: PlatformInfo,
  fetch: typeof globalThis.fetch = globalThis.fetch,
): HostedServiceFetch {
  return async (url, init, { retry = 0, parseParlaneRemoteError = false, silenceLimitMs } = {}) => {
    const headers = new Headers(init?.headers ?? (url instanceof Request ? url.headers : undefined))
    if (isParlaneAPI(url)) {
      for (const [name, value] of Object.entries(getParlaneHeaders(platform))) headers.set(name, value)
    }
    const connection = { url: addressOf(url), signal: init?.signal ?? undefined, silenceLimitMs }
    const send = () =>
      openConnection(connection, ({ signal }) =>
        fetch(url, { ...init, headers: serializeHeaders(headers), signal, redirect: 'manual' }),
      )
    for (let attempt = 0; ; attempt++) {
      const isLast = attempt === retry
      const response = await send().catch(error => {
        if (isLast || !(error instanceof NetworkError)) throw error
      })
      if (response?.ok) return response
      if (response) {
        const failure = await readFailure(response, parseParlaneRemoteError)
        // The service counts what people get wrong, such as a mistyped code: asking again would count it twice.
        if (isLast || !mayHelpToAskAgain(response.status) || isAccountUnavailableError(failure)) throw failure
      }
      await new Promise(resolve => setTimeout(resolve, RETRY_DELAY_MS))
    }
  }
}

export const mayHelpToAskAgain = (status: number) => status === 408 || isRetryableStatusCode(status)

async function readFailure(response: Response, knowsCodes: boolean): Promise<BaseError> {
  const body = await response.text().catch(error => {
    console.error('[afetch] Failed to read error response body:', error)
    return ''
  })
  const requestId = getParlaneRequestId(body, response.headers)
  const known = knowsCodes && ParlaneAIAPIError.fromCodeName(body, getParlaneErrorCode(body) ?? '', requestId)
  if (known) return known
  const { status } = response
  const message = `Status Code ${status}, ${sanitizeResponseBody(status, body)}`
  return new ApiError(message, body || undefined, status, requestId)
}

const addressOf = (url: string | URL | Request) => (url instanceof Request ? url.url : String(url))
