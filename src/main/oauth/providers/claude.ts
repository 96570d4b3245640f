import { addresses } from '../../../shared/addresses'
import type { OAuthCredentials } from '../../../shared/providers/provider-records'
import {
  generatePKCE,
  parseCallbackInput,
  post,
  SignInError,
  type SignInProvider,
  toCredentials,
} from './sign-in-provider'

const tokenEndpoint = `${addresses.claudeConsole}/v1/oauth/token`
const redirectUri = `${addresses.claudeConsole}/oauth/code/callback`
const clientId = addresses.claudeClientId

/** The provider shows people a code, which they paste into the program. */
export const claudeSignIn: SignInProvider = {
  providerId: 'claude',
  name: 'Anthropic (Claude Pro/Max)',
  flowType: 'code-paste',
  clientId,
  codeInputMessage: 'After authorizing, paste the full callback URL or authorization code below:',

  startLogin() {
    const { verifier, challenge } = generatePKCE()
    const query = new URLSearchParams({
      client_id: clientId,
      response_type: 'code',
      redirect_uri: redirectUri,
      scope: 'org:create_api_key user:profile user:inference',
      code_challenge: challenge,
      code_challenge_method: 'S256',
      state: verifier,
    })
    return {
      authUrl: `${addresses.claudeSignInSite}/oauth/authorize?${query}`,
      async exchangeCode(pasted) {
        const { code, state = verifier } = parseCallbackInput(pasted)
        if (!code) throw new Error('No authorization code found in the input')
        const request = {
          grant_type: 'authorization_code',
          client_id: clientId,
          code,
          state,
          redirect_uri: redirectUri,
          code_verifier: verifier,
        }
        return askForTokens(request, 'Token exchange failed')
      },
    }
  },

  async refreshToken({ refreshToken }) {
    if (!refreshToken) throw new Error('No refresh token available')
    const request = { grant_type: 'refresh_token', client_id: clientId, refresh_token: refreshToken }
    return { refreshToken, ...(await askForTokens(request, 'Token refresh failed')) }
  },
}

async function askForTokens(request: Record<string, string>, failure: string): Promise<OAuthCredentials> {
  const answer = await post(tokenEndpoint, request)
  const { ok, text, body } = answer
  if (!ok) throw new SignInError(`${failure}: ${text}`, answer.status)
  if (!body.access_token) throw new Error(`${failure}: the answer holds no token`)
  return toCredentials(body.access_token, body)
}
