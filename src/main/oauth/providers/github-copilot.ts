import { addresses } from '../../../shared/addresses'
import { poll, post, readDeviceCode, SignInError, type SignInProvider, type TokenAnswer } from './sign-in-provider'

const clientId = addresses.copilotClientId
const SHORTEST_INTERVAL = 5

/** People type a code into a page of GitHub. Its tokens last until people take them back. */
export const copilotSignIn: SignInProvider = {
  providerId: 'github-copilot',
  name: 'GitHub Copilot',
  flowType: 'device-code',
  clientId,

  async startDeviceFlow(signal) {
    const { body } = await ask('/login/device/code', { client_id: clientId, scope: 'read:user' }, signal)
    let seconds = Math.max(body.interval ?? 0, SHORTEST_INTERVAL)
    const request = {
      client_id: clientId,
      device_code: body.device_code ?? '',
      grant_type: 'urn:ietf:params:oauth:grant-type:device_code',
    }
    const askForToken = async () => {
      const { body } = await ask('/login/oauth/access_token', request, signal)
      if (body.access_token) return { accessToken: body.access_token }
      if (body.error === 'slow_down') seconds += 5
      else if (body.error !== 'authorization_pending') throw new Error(`Device flow failed: ${body.error}`)
      return undefined
    }
    return {
      ...readDeviceCode(body),
      async waitForToken() {
        const credentials = await poll(signal, () => seconds * 1000, askForToken)
        if (!credentials) throw new Error('Device flow timed out')
        return credentials
      },
    }
  },

  refreshToken: async credentials => credentials,
}

async function ask(path: string, request: Record<string, string>, signal: AbortSignal): Promise<TokenAnswer> {
  const answer = await post(addresses.githubSite + path, request, { signal })
  if (answer.ok) return answer
  throw new SignInError(`${answer.status} ${answer.statusText}: ${answer.text}`, answer.status)
}
