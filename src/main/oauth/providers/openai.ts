import { addresses } from '../../../shared/addresses'
import { extractAccountIdFromToken } from '../../../shared/models/sign-in/account-id'
import type { OAuthCredentials } from '../../../shared/providers/provider-records'
import { createCallbackServer } from '../callback-server'
import { generatePKCE, generateState, post, SignInError, type SignInProvider, toCredentials } from './sign-in-provider'

const clientId = addresses.openaiClientId
const host = 'localhost'
const port = 1455
const redirectUri = `http://${host}:${port}/auth/callback`

/** The browser comes back to this machine by itself. */
export const openaiSignIn: SignInProvider = {
  providerId: 'openai',
  name: 'ChatGPT Plus/Pro',
  flowType: 'callback',
  clientId,

  async login(open, signal) {
    const { verifier, challenge } = generatePKCE()
    const state = generateState()
    const query = new URLSearchParams({
      response_type: 'code',
      client_id: clientId,
      redirect_uri: redirectUri,
      scope: 'openid profile email offline_access',
      code_challenge: challenge,
      code_challenge_method: 'S256',
      state,
      id_token_add_organizations: 'true',
      codex_cli_simplified_flow: 'true',
      originator: 'parlane',
    })
    const server = createCallbackServer(port, state, signal, host)
    try {
      await Promise.race([server.listening, server.result]) // a browser that is signed in comes back at once
      const [{ code }] = await Promise.all([
        server.result,
        open(`${addresses.openaiSignInSite}/oauth/authorize?${query}`),
      ])
      const request = { grant_type: 'authorization_code', client_id: clientId, code, code_verifier: verifier }
      return await askForTokens({ ...request, redirect_uri: redirectUri }, 'Token exchange', signal)
    } finally {
      server.close()
    }
  },

  async refreshToken({ refreshToken }) {
    if (!refreshToken) throw new Error('No refresh token available')
    const request = { grant_type: 'refresh_token', refresh_token: refreshToken, client_id: clientId }
    return { refreshToken, ...(await askForTokens(request, 'Token refresh')) }
  },
}

async function askForTokens(
  form: Record<string, string>,
  what: string,
  signal?: AbortSignal,
): Promise<OAuthCredentials> {
  const answer = await post(`${addresses.openaiSignInSite}/oauth/token`, new URLSearchParams(form), { signal })
  const { ok, status, body } = answer
  if (!ok) throw new SignInError(`${what} failed: ${status}`, answer.status)
  if (!body.access_token) throw new Error(`${what} response missing access_token`)
  return {
    ...toCredentials(body.access_token, body),
    extra: { accountId: extractAccountIdFromToken(body.access_token) },
  }
}
