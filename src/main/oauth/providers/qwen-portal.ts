import { randomUUID } from 'node:crypto'
import { addresses } from '../../../shared/addresses'
import { log } from '../../logging/logger'
import {
  generatePKCE,
  poll,
  post,
  readDeviceCode,
  SignInError,
  type SignInProvider,
  toCredentials,
} from './sign-in-provider'

const clientId = addresses.qwenClientId
const tokenEndpoint = `${addresses.qwenSignInSite}/api/v1/oauth2/token`
const LONGEST_INTERVAL = 10_000

/** People type a code into a page of Qwen. */
export const qwenSignIn: SignInProvider = {
  providerId: 'qwen-portal',
  name: 'Qwen Portal',
  flowType: 'device-code',
  clientId,

  async startDeviceFlow(signal) {
    const { verifier, challenge } = generatePKCE()
    const form = new URLSearchParams({
      client_id: clientId,
      scope: 'openid profile email model.completion',
      code_challenge: challenge,
      code_challenge_method: 'S256',
    })
    const headers = { 'x-request-id': randomUUID() }
    const started = await post(`${addresses.qwenSignInSite}/api/v1/oauth2/device/code`, form, { signal, headers })
    if (!started.ok) throw new SignInError(`Qwen device authorization failed: ${started.text}`, started.status)

    const { device_code = '', interval: seconds = 0 } = started.body
    let interval = seconds * 1000 || 2000
    const request = new URLSearchParams({
      grant_type: 'urn:ietf:params:oauth:grant-type:device_code',
      client_id: clientId,
      device_code,
      code_verifier: verifier,
    })
    const askForToken = async () => {
      const answer = await post(tokenEndpoint, request, { signal })
      const { ok, statusText, body } = answer
      if (ok) return body.access_token ? toCredentials(body.access_token, body) : undefined
      if (body.error === 'slow_down') interval = Math.min(interval + 2000, LONGEST_INTERVAL)
      else if (body.error !== 'authorization_pending') {
        throw new SignInError(`Qwen OAuth failed: ${body.error_description || body.error || statusText}`, answer.status)
      }
      return undefined
    }
    return {
      ...readDeviceCode(started.body),
      async waitForToken() {
        const credentials = await poll(signal, () => interval, askForToken)
        if (!credentials) throw new Error('Qwen OAuth timed out waiting for authorization.')
        return credentials
      },
    }
  },

  async refreshToken(credentials) {
    const { refreshToken } = credentials
    if (!refreshToken) {
      log.warn('[OAuth:Qwen] No refresh token available, returning existing credentials')
      return credentials
    }
    const request = { grant_type: 'refresh_token', client_id: clientId, refresh_token: refreshToken }
    const answer = await post(tokenEndpoint, new URLSearchParams(request))
    if (!answer.ok) throw new SignInError(`Token refresh failed: ${answer.text}`, answer.status)
    if (!answer.body.access_token) throw new Error('Token refresh failed: the answer holds no token')
    return { refreshToken, ...toCredentials(answer.body.access_token, answer.body) }
  },
}
