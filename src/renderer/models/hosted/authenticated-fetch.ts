// Requests that the signed-in user makes, rather than their key.
import { ApiError } from '../../../shared/errors/errors'
import type { HostedServiceFetch } from '../../../shared/models/call/model-dependencies'
import { createAfetch, isParlaneAPI, mayHelpToAskAgain, type PlatformInfo } from '../../../shared/models/hosted-service'
import { getLogger } from '../../platform/logging/logger'
import type { AuthTokens } from './auth-info'

export interface AuthenticatedAfetchOptions {
  platformInfo: PlatformInfo
  getTokens(): AuthTokens | undefined
  /** Exchanges a refresh token for new tokens, and keeps them. */
  refreshTokens(refreshToken: string): Promise<AuthTokens>
  clearTokens(): Promise<void>
  fetch: typeof globalThis.fetch
}

const logger = getLogger('remote-api')

/** The service gave no new tokens for a refresh token that it took. */
export class MissingTokensError extends ApiError {}

export function createAuthenticatedAfetch({
  platformInfo,
  getTokens,
  refreshTokens,
  clearTokens,
  fetch,
}: AuthenticatedAfetchOptions): HostedServiceFetch {
  let refreshing: Promise<AuthTokens> | undefined

  /** Whoever is refused while somebody refreshes, or after it, takes the tokens that this brings. */
  function replaceRefused(refused: AuthTokens): Promise<AuthTokens> {
    const current = getTokens()
    if (!refreshing && current && current.accessToken !== refused.accessToken) return Promise.resolve(current)
    refreshing ??= refresh().finally(() => {
      refreshing = undefined
    })
    return refreshing
  }

  async function refresh(): Promise<AuthTokens> {
    logger.info('🔄 Access token expired, refreshing...')
    const tokens = getTokens()
    if (!tokens) throw new ApiError('No refresh token available')
    try {
      return await refreshTokens(tokens.refreshToken)
    } catch (error) {
      logger.error('The tokens could not be refreshed:', error)
      if (!isRefusal(error)) throw error // without a network people stay signed in
      if (getTokens()?.refreshToken === tokens.refreshToken) await clearTokens()
      throw new ApiError('Token refresh failed, please login again')
    }
  }

  return createAfetch(platformInfo, async (url, init) => {
    if (!isParlaneAPI(url)) throw new ApiError('The sign-in is for the hosted service alone')
    const tokens = getTokens()
    if (!tokens) throw new ApiError('No authentication tokens available')
    const send = ({ accessToken }: AuthTokens) =>
      fetch(url, { ...init, headers: { ...(init?.headers as object), 'x-parlane-access-token': accessToken } })
    const response = await send(tokens)
    return response.status === 401 ? send(await replaceRefused(tokens)) : response
  })
}

function isRefusal(error: unknown): boolean {
  if (error instanceof MissingTokensError) return true
  return error instanceof ApiError && error.statusCode !== undefined && !mayHelpToAskAgain(error.statusCode)
}
