// The page's way to the hosted service. Its endpoints stand in the files beside this one, each a function.
import type { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { BaseError, NetworkError } from '../../../shared/errors/errors'
import type { HostedServiceFetch } from '../../../shared/models/call/model-dependencies'
import { originOf } from '../../../shared/models/connection'
import { createAfetch } from '../../../shared/models/hosted-service'
import { boundedAnswer } from '../../../shared/requests/bounded-answer'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { createDefaultPlatformInfo } from '../dependencies/platform-info'
import { fetchForHostedService, mendText } from '../request/api-request'
import { directFetch } from '../request/direct-fetch'
import { packRequestBody } from '../request/request-body'
import { type AuthTokens, authInfoStore } from './auth-info'
import { createAuthenticatedAfetch, MissingTokensError } from './authenticated-fetch'

const logger = getLogger('remote-api')

/** Models think for long. Everything else answers soon, or not at all. */
const SILENCE_LIMIT_MS = 30_000

let plain: Promise<HostedServiceFetch> | undefined
let authenticated: Promise<HostedServiceFetch> | undefined

/** The page's one function for requests that carry a key, or nothing. */
export function getAfetch(): Promise<HostedServiceFetch> {
  plain ??= createDefaultPlatformInfo().then(platformInfo => createAfetch(platformInfo, fetchForHostedService))
  return plain
}

/** The page's one function for requests of the signed-in user. */
export function getAuthenticatedAfetch(): Promise<HostedServiceFetch> {
  authenticated ??= initAuthenticatedAfetch()
  return authenticated
}

async function initAuthenticatedAfetch(): Promise<HostedServiceFetch> {
  const [platformInfo] = await Promise.all([createDefaultPlatformInfo(), authInfoStore.hydrate()])
  const { getTokens, clearTokens, replaceTokens } = authInfoStore.getState()
  return createAuthenticatedAfetch({
    platformInfo,
    fetch: fetchForHostedService,
    getTokens,
    clearTokens,
    async refreshTokens(refreshToken) {
      const tokens = await refreshAccessToken(refreshToken)
      await replaceTokens(refreshToken, tokens)
      return tokens
    },
  })
}

export async function refreshAccessToken(refreshToken: string): Promise<AuthTokens> {
  const headers = { 'x-parlane-refresh-token': refreshToken }
  const response = await sendToHostedService(`${addresses.siteOrigin}/api/auth/token_refresh`, { headers })
  await response.body?.cancel()
  const accessToken = response.headers.get('x-parlane-access-token')
  const next = response.headers.get('x-parlane-refresh-token')
  if (accessToken && next) return { accessToken, refreshToken: next }
  const tell = (token: string | null) => (token ? 'present' : 'missing')
  logger.error(`❌ Missing tokens in response headers: access ${tell(accessToken)}, refresh ${tell(next)}`)
  throw new MissingTokensError('Failed to refresh token: missing tokens in response headers')
}

export interface HostedRequest {
  method?: 'GET' | 'POST'
  /** Fields without a value are left out. */
  body?: object
  headers?: Record<string, string>
  signal?: AbortSignal
  /** Attempts after the first; 2 without it. */
  retry?: number
  /** As the signed-in user. */
  isAuthenticated?: boolean
}

/** One request to the hosted service, which answers with JSON of this form. */
export async function askHostedService<Answer extends z.ZodType>(
  url: string,
  answer: Answer,
  request: HostedRequest = {},
): Promise<z.output<Answer>> {
  const response = await sendToHostedService(url, request)
  return answer.parse(await boundedAnswer(response).json())
}

/** Tells the hosted service something that must not arrive twice. */
export async function tellHostedServiceOnce(url: string, news: object, signal?: AbortSignal): Promise<void> {
  const response = await sendOnce(url, news, { signal })
  await response.body?.cancel()
}

/** Orders something that people pay for. An order can hold many photos, and it counts as silence until they have left. */
export async function orderFromHostedService<Answer extends z.ZodType>(
  url: string,
  answer: Answer,
  { body, headers }: { body: object; headers: Record<string, string> },
): Promise<z.output<Answer>> {
  const response = await sendOnce(url, body, { headers, silenceLimitMs: 10 * SILENCE_LIMIT_MS })
  try {
    return answer.parse(await boundedAnswer(response).json())
  } catch (error) {
    // The service has accepted something, as after a connection that was lost on the way back.
    logger.error('The answer to an order can’t be read:', error)
    throw error instanceof BaseError ? error : new NetworkError('The answer can’t be read', originOf(url))
  }
}

/** After a lost connection nobody knows whether it has arrived, and the browser would send it again by itself. */
async function sendOnce(
  url: string,
  body: object,
  options: { headers?: Record<string, string>; signal?: AbortSignal; silenceLimitMs?: number },
): Promise<Response> {
  const { headers, signal, silenceLimitMs = SILENCE_LIMIT_MS } = options
  const fetch = platform.isDesktopLike ? directFetch : fetchForHostedService // A plain browser has no other way.
  const afetch = createAfetch(await createDefaultPlatformInfo(), fetch)
  return afetch(
    url,
    {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...headers },
      body: await packRequestBody(mendText(JSON.stringify(body))),
      signal,
    },
    { retry: 0, parseParlaneRemoteError: true, silenceLimitMs },
  )
}

async function sendToHostedService(
  url: string,
  { method = 'POST', body, headers, signal, retry = 2, isAuthenticated = false }: HostedRequest = {},
): Promise<Response> {
  const afetch = await (isAuthenticated ? getAuthenticatedAfetch() : getAfetch())
  return afetch(
    url,
    {
      method,
      headers: { 'Content-Type': 'application/json', ...headers },
      body: body && JSON.stringify(body),
      signal,
    },
    { retry, parseParlaneRemoteError: true, silenceLimitMs: SILENCE_LIMIT_MS },
  )
}
