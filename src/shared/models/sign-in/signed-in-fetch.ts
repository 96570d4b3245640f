// Requests that carry the access token of a sign-in where the SDK would put a key.
import type { OAuthCredentials } from '../../providers/provider-records'
import type { ModelDependencies } from '../call/model-dependencies'
import { createFetchWithProxy } from '../fetch-with-proxy'
import { extractAccountIdFromToken } from './account-id'
import { sendToCodex } from './codex'
import type { OAuthCredentialManager } from './credential-manager'

/** All leave through the main process: many services refuse those of a page. */
export function createBearerOAuthFetch(
  dependencies: Pick<ModelDependencies, 'request'>,
  manager: OAuthCredentialManager,
): typeof globalThis.fetch {
  const send = createFetchWithProxy(true, dependencies)
  return async (input, init) => {
    const credential = await manager.getCredential()
    try {
      const response = await send(input, { ...init, headers: withToken(init?.headers, credential) })
      if (isRefusal(response.status)) await manager.clear(credential)
      return response
    } catch (error) {
      // The page's requests throw what others answer.
      if (isRefusal((error as { statusCode?: number }).statusCode)) await manager.clear(credential)
      throw error
    }
  }
}

const isRefusal = (status: number | undefined) => status === 401 || status === 403

/** For people who have signed in to OpenAI: another service answers them than those with a key. */
export function createOpenAIOAuthFetch(
  dependencies: Pick<ModelDependencies, 'request'>,
  manager: OAuthCredentialManager,
): typeof globalThis.fetch {
  const send = createFetchWithProxy(true, dependencies)
  return async (input, init) => {
    const credential = await manager.getCredential()
    const headers = withToken(init?.headers, credential)
    const accountId = credential.extra?.accountId ?? extractAccountIdFromToken(credential.accessToken)
    if (typeof accountId === 'string') headers.set('ChatGPT-Account-Id', accountId)
    return sendToCodex(send, input, { ...init, headers })
  }
}

function withToken(given: RequestInit['headers'], { accessToken }: OAuthCredentials): Headers {
  const headers = new Headers(given)
  headers.delete('x-api-key')
  headers.set('Authorization', `Bearer ${accessToken}`)
  return headers
}
