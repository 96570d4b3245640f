// Requests to the service of the program's maker, which tells its failures by code.
import { addresses } from '../addresses'
import { ApiError, BaseError, NetworkError } from '../errors/errors'
import { ParlaneAIAPIError } from '../errors/hosted-service-errors'
import type { HostedServiceFetch } from './call/model-dependencies'
import { originOf } from './connection'
import {
  getParlaneErrorCode,
  getParlaneRequestId,
  isAccountUnavailableError,
  sanitizeResponseBody,
} from './wire/error-bodies'

const RETRY_DELAY_MS = 500

export interface PlatformInfo {
  type: string
  platform: string
  os: string
  version: string
}

export function getParlaneAPIOrigin(): string {
  return addresses.apiOrigin
}

/** Whole origins are compared: an address that only begins like one of ours belongs to somebody else. */
export function isParlaneAPI(url: string | URL | Request): boolean {
  const { apiOrigin, alternateApiOrigin, lastApiOrigin } = addresses
  const origin = originOf(url instanceof Request ? url.url : String(url))
  return [apiOrigin, alternateApiOrigin, lastApiOrigin].some(own => originOf(own) === origin)
}

export function createAfetch(
  platform: PlatformInfo,
  fetch: typeof globalThis.fetch = globalThis.fetch,
): HostedServiceFetch {
  return async (url, init, { retry = 0, parseParlaneRemoteError = false } = {}) => {
    const headers = new Headers(init?.headers ?? (url instanceof Request ? url.headers : undefined))
    if (isParlaneAPI(url)) {
      headers.set('PARLANE-PLATFORM', platform.platform)
      headers.set('PARLANE-PLATFORM-TYPE', platform.type)
      headers.set('PARLANE-OS', platform.os)
      headers.set('PARLANE-VERSION', platform.version)
    }
    for (let attempt = 0; ; attempt++) {
      try {
        const response = await fetch(url, { ...init, headers })
        if (response.ok) return response
        throw await readFailure(response, parseParlaneRemoteError)
      } catch (error) {
        if (init?.signal?.aborted || (error instanceof Error && error.name === 'AbortError')) throw error
        const failure = error instanceof BaseError ? error : toNetworkError(error, url)
        if (attempt === retry || isAccountUnavailableError(failure)) throw failure
      }
      await new Promise(resolve => setTimeout(resolve, RETRY_DELAY_MS))
    }
  }
}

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

function toNetworkError(error: unknown, url: string | URL | Request): NetworkError {
  const message = error instanceof Error ? error.message : String(error)
  return new NetworkError(message, originOf(url instanceof Request ? url.url : String(url)))
}
