import { afterAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { openService } from '../../../tests/services/open-service'
import { startSignInVendor } from '../../../tests/services/sign-in-vendor'
import type { OAuthCredentials } from '../../shared/providers/provider-records'

/** The seconds between two questions are noted, not waited for. */
const pauses = vi.hoisted((): number[] => [])
vi.mock('node:timers/promises', async importOriginal => {
  const timers = await importOriginal<typeof import('node:timers/promises')>()
  const setTimeout: typeof timers.setTimeout = (time, value, options) => {
    pauses.push((time ?? 0) / 1000)
    return timers.setTimeout(5, value, options)
  }
  return { ...timers, setTimeout }
})

const vendor = await startSignInVendor()
afterAll(() => vendor.close())
Object.assign(process.env, vendor.env)
// Reads the addresses once, when it is loaded.
const { createOAuthService } = await import('./oauth-service')

let browse: (url: string) => Promise<unknown> = vendor.browse
const open = async (url: string) => void (await browse(url))
const service = createOAuthService({ shell: { open } })
const call = openService(service) as (name: string, ...values: unknown[]) => Promise<any>
const ask = (step: string, ...values: unknown[]) => call(`oauth:${step}`, ...values)

beforeEach(() => {
  Object.assign(vendor, { decision: 'agreed', lifetime: 3600, disturb: () => undefined })
  browse = vendor.browse
  pauses.length = 0
})

const inForce = ({ credentials }: { credentials: OAuthCredentials }) => vendor.isInForce(credentials.accessToken)

test('people come back from the browser signed in, and with their account', async () => {
  const answer = await ask('login', 'openai')
  expect(answer).toMatchObject({ success: true, credentials: { extra: { accountId: 'account-1' } } })
  expect(inForce(answer)).toBe(true)
  expect(Math.round((answer.credentials.expiresAt - Date.now()) / 1000)).toBe(3300)
})

test.each([
  ['the whole address', (address: string) => address],
  ['its query', (address: string) => new URL(address).search.slice(1)],
  [
    'code and state',
    (address: string) => ['code', 'state'].map(name => new URL(address).searchParams.get(name)).join('#'),
  ],
  ['the code alone', (address: string) => ` ${new URL(address).searchParams.get('code')}\n`],
])('people who paste %s are signed in, but only once', async (_, copy) => {
  const { authUrl, instructions } = await ask('start-login', 'claude')
  expect(instructions).toMatch('paste')
  const pasted = copy(await vendor.browse(authUrl))
  const answer = await ask('exchange-code', 'claude', pasted)
  expect(inForce(answer)).toBe(true)
  expect(await ask('exchange-code', 'claude', pasted)).toMatchObject({ error: /No pending login flow/ })
})

test.each([
  ['github-copilot', [5, 10]],
  ['minimax', [2, 3]],
  ['minimax-cn', [2, 3]],
  ['qwen-portal', [2, 4]],
])('%s is asked with patience until people have typed the code', async (provider, waited) => {
  vendor.decision = 'slow'
  const { userCode, verificationUri } = await ask('start-device-flow', provider)
  expect([userCode.length > 3, verificationUri]).toEqual([true, `${vendor.origin}/device`])
  const answer = await ask('wait-device-token', provider)
  expect([inForce(answer), pauses]).toEqual([true, waited])
  expect(await ask('wait-device-token', provider)).toMatchObject({ success: false, error: 'Login cancelled' })

  vendor.decision = 'denied'
  await ask('start-device-flow', provider)
  expect(await ask('wait-device-token', provider)).toMatchObject({ success: false, error: /access_denied/ })
})

test.each(['github-copilot', 'minimax', 'qwen-portal', 'openai'])(
  '%s: whoever gives up is left alone, and whoever begins anew is not disturbed by that',
  async provider => {
    const isDevice = provider !== 'openai'
    vendor.decision = 'pending'
    const opened: string[] = []
    browse = async address => opened.push(address)
    const begin = async () => {
      if (!isDevice) return ask('login', provider)
      const started = await ask('start-device-flow', provider)
      return started.success ? ask('wait-device-token', provider) : started
    }
    const cancelled = { success: false, error: 'Login cancelled' }
    const first = begin()
    await ask('cancel', provider) // while the code is still being asked for
    expect(await first).toMatchObject(cancelled)

    const second = begin()
    const asked = vendor.asked.length
    await vi.waitFor(() => expect(isDevice ? vendor.asked.length > asked + 1 : opened.length > 0).toBe(true))
    const third = begin()
    expect(await second).toMatchObject(cancelled)
    vendor.decision = 'agreed'
    if (!isDevice) {
      await vi.waitFor(() => expect(opened).toHaveLength(2))
      await vendor.browse(opened[1] ?? '')
    }
    expect(inForce(await third)).toBe(true)
  },
)

test('a spent refresh token gives what it was exchanged for, and only a refusal says that people are signed out', async () => {
  const { credentials } = await ask('login', 'openai')
  vendor.lifetime = 7200
  const [one, other] = await Promise.all([ask('refresh', 'openai', credentials), ask('refresh', 'openai', credentials)])
  expect(one.credentials.accessToken).toBe(other.credentials.accessToken)
  expect(inForce(await ask('refresh', 'openai', credentials))).toBe(true)

  const anew = (await ask('login', 'openai')).credentials
  vendor.disturb = () => 'lose'
  expect(await ask('refresh', 'openai', anew)).toMatchObject({ success: false, isRefusal: false })
  vendor.disturb = () => undefined
  expect(await ask('refresh', 'openai', anew)).toMatchObject({ success: false, isRefusal: true })
})

test('a token that lives for a minute only is not renewed without end', async () => {
  vendor.lifetime = 60
  const { credentials } = await ask('login', 'openai')
  const asked = vendor.asked.length
  const first = await ask('refresh', 'openai', credentials)
  const second = await ask('refresh', 'openai', first.credentials)
  expect([vendor.asked.length - asked, inForce(second)]).toEqual([1, true])
})

test.each([
  ['github-copilot', 'Device flow timed out'],
  ['minimax', 'MiniMax OAuth timed out waiting for authorization.'],
  ['qwen-portal', 'Qwen OAuth timed out waiting for authorization.'],
])('%s is asked for ten minutes, and no longer', async (provider, error) => {
  vendor.decision = 'pending'
  const now = Date.now()
  const waited = () => pauses.reduce((total, seconds) => total + seconds, 0)
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now + waited() * 1000)
  await ask('start-device-flow', provider)
  expect(await ask('wait-device-token', provider)).toMatchObject({ success: false, error })
  expect(waited()).toBeGreaterThanOrEqual(600)
  expect(waited()).toBeLessThan(615)
  clock.mockRestore()
})

test('the browser may come back for five minutes', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  browse = async () => vi.advanceTimersByTime(300_000)
  expect(await ask('login', 'openai')).toMatchObject({ success: false, error: 'OAuth login timed out' })
})
