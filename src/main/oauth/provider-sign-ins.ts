// Sign-ins to model providers, which take the place of a key.
import { LRUCache } from 'lru-cache'
import { z } from 'zod'
import { addresses } from '../../shared/addresses'
import type { OAuthAnswer, OAuthFlowType } from '../../shared/channels/oauth-channels'
import { type OAuthCredentials, OAuthCredentialsSchema } from '../../shared/providers/provider-records'
import { type Answers, checked } from '../door/door'
import { log } from '../logging/logger'
import { claudeSignIn } from './providers/claude'
import { copilotSignIn } from './providers/github-copilot'
import { createMiniMaxOAuthProvider } from './providers/minimax'
import { openaiSignIn } from './providers/openai'
import { qwenSignIn } from './providers/qwen-portal'
import { type DeviceFlow, SignInError, type SignInProvider, type StartedLogin } from './providers/sign-in-provider'

const PROVIDERS: readonly SignInProvider[] = [
  claudeSignIn,
  copilotSignIn,
  createMiniMaxOAuthProvider('minimax', 'MiniMax Global', addresses.minimaxApiOrigin),
  createMiniMaxOAuthProvider('minimax-cn', 'MiniMax CN', addresses.minimaxCnApiOrigin),
  openaiSignIn,
  qwenSignIn,
]

const KINDS: Record<OAuthFlowType, string> = {
  callback: 'callback OAuth',
  'code-paste': 'code-paste OAuth',
  'device-code': 'device-code OAuth',
}

/** One sign-in that people have begun. */
interface Flow {
  abort: AbortController
  login?: StartedLogin
  device?: DeviceFlow
}

const providerId = z.string()

/** Nobody renews a token that is younger than this: some live so shortly that they always seem due. */
const YOUNG_MS = 60_000

export function createProviderSignIns(open: (url: string) => Promise<void>, youngMs = YOUNG_MS) {
  /** At most one for each provider: a new one ends the one before. */
  const flows = new Map<string, Flow>()
  const renewals = new LRUCache<string, Promise<OAuthCredentials>>({ max: 50 })
  const young = new LRUCache<string, true>({ max: 50, ttl: youngMs })

  function begin(id: string, pageGone: AbortSignal): Flow {
    flows.get(id)?.abort.abort()
    const flow: Flow = { abort: new AbortController() }
    pageGone.addEventListener('abort', () => flow.abort.abort(), { signal: flow.abort.signal })
    flows.set(id, flow)
    return flow
  }
  /** Whichever has been begun since stays. */
  const finish = (id: string, flow: Flow) => {
    if (flows.get(id) === flow) flows.delete(id)
  }

  /** Many services take a refresh token only once, so whoever brings a spent one gets what it was exchanged for. */
  async function refresh(provider: SignInProvider, credentials: OAuthCredentials): Promise<OAuthCredentials> {
    if (young.has(credentials.accessToken)) return credentials
    if (!credentials.refreshToken) return provider.refreshToken(credentials)
    const key = `${provider.providerId} ${credentials.refreshToken}`
    const known = renewals.get(key)
    if (known) {
      const renewed = await known
      const isFresh = renewed.expiresAt === undefined || renewed.expiresAt > Date.now()
      return isFresh || renewed.refreshToken === credentials.refreshToken ? renewed : refresh(provider, renewed)
    }
    const renewal = provider.refreshToken(credentials)
    renewals.set(key, renewal)
    try {
      const renewed = await renewal
      young.set(renewed.accessToken, true)
      // One that stays the same can be used again.
      if (renewed.refreshToken === credentials.refreshToken) renewals.delete(key)
      return renewed
    } catch (error) {
      renewals.delete(key)
      throw error
    }
  }

  const answers: Answers = {
    'oauth:get-supported-providers': () =>
      PROVIDERS.filter(({ clientId }) => clientId).map(({ providerId, name, flowType }) => ({
        providerId,
        name,
        flowType,
      })),
    'oauth:cancel': checked(providerId, (_, id) => {
      log.info(`[OAuth] Cancelling flow for provider: ${id}`)
      flows.get(id)?.abort.abort()
      flows.delete(id)
      return { success: true }
    }),
    'oauth:login': checked(providerId, ({ pageGone }, id) =>
      answer(`Login for provider: ${id}`, async () => {
        const provider = find(id, 'callback')
        const flow = begin(id, pageGone)
        try {
          return { credentials: await orCancelled(flow, provider.login(open, flow.abort.signal)) }
        } finally {
          finish(id, flow)
        }
      }),
    ),
    'oauth:start-login': checked(providerId, ({ pageGone }, id) =>
      answer(`Start of the login for provider: ${id}`, () => {
        const provider = find(id, 'code-paste')
        const flow = begin(id, pageGone)
        flow.login = provider.startLogin()
        return { authUrl: flow.login.authUrl, instructions: provider.codeInputMessage }
      }),
    ),
    'oauth:exchange-code': checked(providerId, z.string().max(10_000), (_, id, pasted) =>
      answer(`Code exchange for provider: ${id}`, async () => {
        find(id, 'code-paste')
        const flow = flows.get(id)
        if (!flow?.login) throw new Error('No pending login flow. Call startLogin first.')
        finish(id, flow) // A code is worth one try.
        return { credentials: await orCancelled(flow, flow.login.exchangeCode(pasted)) }
      }),
    ),
    'oauth:start-device-flow': checked(providerId, ({ pageGone }, id) =>
      answer(`Start of the device flow for provider: ${id}`, async () => {
        const provider = find(id, 'device-code')
        const flow = begin(id, pageGone)
        try {
          flow.device = await orCancelled(flow, provider.startDeviceFlow(flow.abort.signal))
        } catch (error) {
          finish(id, flow)
          throw error
        }
        const { userCode, verificationUri } = flow.device
        return { userCode, verificationUri }
      }),
    ),
    'oauth:wait-device-token': checked(providerId, (_, id) =>
      answer(`Wait for the device token of provider: ${id}`, async () => {
        find(id, 'device-code')
        const flow = flows.get(id)
        if (!flow?.device) throw new Error(CANCELLED)
        try {
          return { credentials: await orCancelled(flow, flow.device.waitForToken()) }
        } finally {
          finish(id, flow)
        }
      }),
    ),
    'oauth:refresh': checked(
      providerId,
      OAuthCredentialsSchema.extend({ accessToken: z.string().min(1) }),
      (_, id, credentials) =>
        answer(`Token refresh for provider: ${id}`, async () => ({
          credentials: await refresh(find(id), credentials),
        })),
    ),
  }
  return {
    answers,
    stop() {
      for (const { abort } of flows.values()) abort.abort()
    },
  }
}

const CANCELLED = 'Login cancelled'

/** What ends because people gave it up is told as that, however it ended. */
async function orCancelled<Result>({ abort }: Flow, work: Promise<Result>): Promise<Result> {
  try {
    const result = await work
    if (!abort.signal.aborted) return result
  } catch (error) {
    if (!abort.signal.aborted) throw error
  }
  throw new Error(CANCELLED)
}

function find(id: string): SignInProvider
function find<Type extends OAuthFlowType>(id: string, flowType: Type): Extract<SignInProvider, { flowType: Type }>
function find(id: string, flowType?: OAuthFlowType): SignInProvider {
  const provider = PROVIDERS.find(({ providerId }) => providerId === id)
  if (provider?.clientId && (!flowType || provider.flowType === flowType)) return provider
  throw new Error(`No ${flowType ? KINDS[flowType] : 'OAuth'} provider found for: ${id}`)
}

/** Runs one step. The log gets no text of the service. */
async function answer<Given>(what: string, run: () => Given | Promise<Given>): Promise<OAuthAnswer<Given>> {
  try {
    const given = await run()
    log.info(`[OAuth] ${what}: done`)
    return { success: true, ...given }
  } catch (error) {
    const isAnswer = error instanceof SignInError
    const message = error instanceof Error ? error.message : String(error)
    log.info(`[OAuth] ${what}: ${isAnswer ? `status ${error.status}` : message}`)
    return { success: false, error: message, isRefusal: isAnswer && error.isRefusal }
  }
}
