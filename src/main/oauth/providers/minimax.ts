import { randomUUID } from 'node:crypto'
import { addresses } from '../../../shared/addresses'
import {
  generatePKCE,
  generateState,
  poll,
  post,
  readDeviceCode,
  SignInError,
  type SignInProvider,
  type TokenAnswer,
  toCredentials,
} from './sign-in-provider'

const clientId = addresses.minimaxClientId
const LONGEST_INTERVAL = 10_000

/** People type a code into a page of MiniMax, which has two services that know nothing of each other. */
export const createMiniMaxOAuthProvider = (providerId: string, name: string, origin: string): SignInProvider => ({
  providerId,
  name,
  flowType: 'device-code',
  clientId,

  async startDeviceFlow(signal) {
    const { verifier, challenge } = generatePKCE()
    const state = generateState()
    const form = new URLSearchParams({
      response_type: 'code',
      client_id: clientId,
      scope: 'group_id profile model.completion',
      code_challenge: challenge,
      code_challenge_method: 'S256',
      state,
    })
    const answer = await post(`${origin}/oauth/code`, form, { signal, headers: { 'x-request-id': randomUUID() } })
    const { ok, text, body } = answer
    if (!ok) throw new SignInError(`MiniMax authorization failed: ${text}`, answer.status)
    if (body.state !== state) throw new Error('MiniMax OAuth state mismatch')

    const code = readDeviceCode(body)
    let interval = toPollingIntervalMs(body.interval)
    const request = new URLSearchParams({
      grant_type: 'urn:ietf:params:oauth:grant-type:user_code',
      client_id: clientId,
      user_code: code.userCode,
      code_verifier: verifier,
    })
    const askForToken = async () => {
      const answer = await post(`${origin}/oauth/token`, request, { signal })
      const { ok, text, body } = answer
      if (ok && body.access_token) return toCredentials(body.access_token, body)
      const message = getMiniMaxErrorMessage(body, text)
      if (!ok || message) throw new SignInError(`MiniMax OAuth failed: ${message ?? text}`, answer.status)
      interval = Math.min(Math.round(interval * 1.5), LONGEST_INTERVAL)
      return undefined
    }
    return {
      ...code,
      async waitForToken() {
        const credentials = await poll(signal, () => interval, askForToken)
        if (!credentials) throw new Error('MiniMax OAuth timed out waiting for authorization.')
        return credentials
      },
    }
  },

  async refreshToken(credentials) {
    const { refreshToken } = credentials
    if (!refreshToken) return credentials
    const request = { grant_type: 'refresh_token', client_id: clientId, refresh_token: refreshToken }
    const answer = await post(`${origin}/oauth/token`, new URLSearchParams(request))
    const { ok, text, body } = answer
    if (!ok) throw new SignInError(`Token refresh failed: ${text}`, answer.status)
    if (body.status !== 'success' || !body.access_token) {
      throw new Error(`Token refresh failed: ${body.base_resp?.status_msg ?? text}`)
    }
    return { refreshToken, ...toCredentials(body.access_token, body) }
  },
})

/** Given in seconds or, from 100 on, in milliseconds. */
function toPollingIntervalMs(interval = 2): number {
  if (interval < 0) return 2000
  return interval < 100 ? interval * 1000 : interval
}

/** Undefined while people have not decided yet. */
function getMiniMaxErrorMessage({ status, base_resp }: TokenAnswer['body'], text: string): string | undefined {
  if (status === 'pending') return undefined
  return status === 'error' || base_resp?.status_code ? (base_resp?.status_msg ?? text) : undefined
}
