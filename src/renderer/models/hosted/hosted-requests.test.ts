/*
 * Drives the hosted-service client against a service started for these tests, and checks what it
 * sends, returns and keeps. One setup loads the client's modules, which the tests share along with
 * the service, its log of requests and the map of stored values. Before a test runs, a fresh
 * sign-in fills the token store and the log is emptied, so counts start at zero. A test then
 * expires the access token or sets an answer through `service.interfere`, calls the client, and
 * reads the log or the store.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type HostedService, LOGIN_CODE, startHostedService } from '../../../../tests/services/hosted-service'
import { readAddresses } from '../../../shared/addresses'
import { createDefaultSettings } from '../../../shared/settings/default-settings'
import type { Settings } from '../../../shared/settings/settings'
import type * as Account from './account'
import type { authInfoStore } from './auth-info'

// On desktop-like platforms `sendOnce` goes through `directFetch`. With the global fetch in its
// place those requests reach the test service too.
vi.mock('../request/direct-fetch', () => ({ directFetch: fetch }))

let service: HostedService
/**
 * Both are imported above as types alone, so no client module loads before the addresses are set.
 */
let account: typeof Account
let authInfo: typeof authInfoStore
/**
 * Receives what the token store writes. `getItem` below doesn't read from it, so it serves the
 * assertions alone.
 */
const kept = new Map<string, unknown>()

/** The real client over a storage in memory. Its addresses are read while its modules load. */
beforeAll(async () => {
  service = await startHostedService()
  globalThis.parlaneAddresses = readAddresses(service.env)
  vi.stubGlobal('navigator', { userAgent: 'Linux' })
  // The static import of `shared/addresses` ran before the addresses were set. Without this reset
  // the client would get that early instance. Whatever is imported from here on shares one new set
  // of modules, so the spies below act on the objects that the client uses.
  vi.resetModules()
  const { platform } = await import('../../platform/desktop/platform')
  vi.spyOn(platform, 'getPlatform').mockResolvedValue('linux')
  vi.spyOn(platform, 'getVersion').mockResolvedValue('1.0.0')
  // Base64 can be undone with `atob`, so a test can read what was stored.
  vi.spyOn(platform, 'encryptSecret').mockImplementation(async secret => btoa(secret))
  const { storage } = await import('../../platform/storage')
  vi.spyOn(storage, 'setItemNow').mockImplementation(async (key, value) => void kept.set(key, value))
  vi.spyOn(storage, 'removeItem').mockImplementation(async key => void kept.delete(key))
  // Hydrating finds nothing, so the tokens in a test come from its own sign-in.
  vi.spyOn(storage, 'getItem').mockResolvedValue(null)
  account = await import('./account')
  authInfo = (await import('./auth-info')).authInfoStore
})
afterAll(async () => {
  globalThis.parlaneAddresses = undefined
  await service.close()
})

beforeEach(async () => {
  // This has to come before the login, which would otherwise get the answer that the previous test
  // left behind.
  service.interfere = () => undefined
  const tokens = await account.loginOrSignupWithEmailCode({ email: 'ann@example.com', code: LOGIN_CODE })
  await authInfo.getState().setTokens(tokens)
  // The login has been logged as well and would spoil the counts.
  service.requests.length = 0
})

const countRefreshes = () => service.requests.filter(({ path }) => path === '/api/auth/token_refresh').length

test('who is refused together is refreshed once, and the new tokens are kept', async () => {
  service.expireAccess()
  // Three requests carry the same expired token. Whoever gets a 401 during the refresh waits for
  // the same promise, and whoever gets it later finds another access token in the store and takes
  // that.
  const profiles = await Promise.all([account.getUserProfile(), account.getUserProfile(), account.getWebAuthToken()])
  expect(profiles[0]).toMatchObject({ email: 'ann@example.com', service_key: service.serviceKey })
  expect(countRefreshes()).toBe(1)
  // Works while one key is stored: a second value would bring a comma into the text, which `atob`
  // rejects.
  const text = atob([...kept.values()].join())
  expect(JSON.parse(text).state).toEqual(authInfo.getState().getTokens())
  expect(service.tokens.slice(-2)).toEqual(Object.values(authInfo.getState().getTokens() ?? {}))
})

// A 401 and an answer without token headers both count as refusals and clear the tokens. A 503 may
// pass, so the error is handed on and the tokens stay.
test.each([
  ['is refused', false, { status: 401, body: {} }],
  ['brings no new tokens', false, { body: {} }],
  ['fails for now', true, { status: 503, body: {} }],
])('a refresh that %s: people stay signed in: %s', async (_, staysSignedIn, answer) => {
  service.expireAccess()
  // Other paths are answered as usual, so the profile request still gets the 401 that starts the
  // refresh.
  service.interfere = path => (path.endsWith('token_refresh') ? answer : undefined)
  await expect(account.getUserProfile()).rejects.toThrow()
  expect(authInfo.getState().getTokens() !== undefined).toBe(staysSignedIn)
})

test('who signs out during a refresh stays signed out', async () => {
  service.expireAccess()
  service.interfere = async path => {
    // The sign-out happens while the refresh is under way, and the service then issues new tokens.
    // `replaceTokens` finds null where the spent token was, and drops them.
    if (path.endsWith('token_refresh')) await authInfo.getState().clearTokens()
    return undefined
  }
  // The waiting request may still be sent again with the new tokens, so its outcome is left open.
  // What counts is what the store holds.
  await account.getUserProfile().catch(() => {})
  expect(authInfo.getState().getTokens()).toBeUndefined()
  expect(kept.size).toBe(0)
})

test('what long files may use is asked for once, and again after a failure or for another key', async () => {
  const { getSessionRagConfig, invalidateSessionRagConfigCache } = await import('./long-file-config')
  service.interfere = () => ({ status: 403, body: {} })
  await expect(getSessionRagConfig('k')).rejects.toThrow()
  service.interfere = () => undefined
  const [first, second] = await Promise.all([getSessionRagConfig('k'), getSessionRagConfig('k')])
  expect(first).toBe(second)
  // One request for the refused attempt and one for the pair: the failure wasn't kept, and the 403
  // wasn't repeated.
  expect(service.requests.map(({ headers }) => headers.authorization)).toEqual(['Bearer k', 'Bearer k'])
  invalidateSessionRagConfigCache()
  await getSessionRagConfig('k')
  expect(service.requests).toHaveLength(3)
})

test('pictures that are being painted are asked for until they are done, or nobody waits for them', async () => {
  const { pollTaskUntilComplete } = await import('./image-tasks')
  let isFinished = false
  // Reads `isFinished` at the time of the request, so changing the variable later changes the next
  // answer.
  service.interfere = () => ({ body: { task_id: 't', is_finished: isFinished, items: [] } })
  const stop = new AbortController()
  const waiting = pollTaskUntilComplete('t', 'k', { signal: stop.signal, onPoll: () => stop.abort() })
  await expect(waiting).rejects.toThrow('Polling aborted')
  expect(service.requests).toHaveLength(1)
  isFinished = true
  expect(await pollTaskUntilComplete('t', 'k')).toMatchObject({ task_id: 't' })
})

test('a mistyped code is sent once', async () => {
  const attempt = account.loginOrSignupWithEmailCode({ email: 'ann@example.com', code: '000000' })
  await expect(attempt).rejects.toMatchObject({ statusCode: 400, responseBody: expect.stringContaining('invalid_ver') })
  expect(service.requests).toHaveLength(1)
})

test('what others publish is checked: one bad copilot costs only itself, and pictures come from the web', async () => {
  const { listCopilotsByCursor } = await import('./copilots')
  const poet = { id: 'poet', name: 'Poet', prompt: 'Rhyme', isToldByOthers: false }
  const addresses = ['javascript:alert(1)', 'file:///etc/passwd', 'https://pictures.example/1.png']
  const pictures = addresses.map(url => ({ type: 'url', url }))
  // Of these, `backgroundImage` and the third screenshot pass. The avatar's scheme isn't allowed
  // and `picUrl` has none, so both fields are dropped without costing the copilot.
  const picture = {
    avatar: pictures[0],
    backgroundImage: pictures[2],
    picUrl: '//elsewhere.example',
    screenshots: pictures,
  }
  service.interfere = () => ({
    body: { data: [{ ...poet, ...picture, createdAt: '2026-06-01T12:00:00Z' }, { id: 5 }, null], next_cursor: '' },
  })
  // `toEqual` overlooks undefined fields, so the dropped ones needn't be named. The service's own
  // `isToldByOthers: false` is overruled, and month 5 is June, as `Date.UTC` counts from zero.
  expect(await listCopilotsByCursor('en', { limit: 6 })).toEqual({
    copilots: [
      {
        ...{ ...poet, isToldByOthers: true },
        ...{ backgroundImage: pictures[2], screenshots: [pictures[2]], createdAt: Date.UTC(2026, 5, 1, 12) },
      },
    ],
  })
})

test.each([
  ['fails', { status: 503, body: {} }],
  ['is lost on the way', { isLost: true, body: {} }],
])('a report that %s is sent once, and whoever sent it hears of it', async (_, answer) => {
  const { reportContent } = await import('./report-content')
  service.interfere = () => answer
  await expect(reportContent({ id: 'Text', type: 'Other concerns', details: '' })).rejects.toThrow()
  // Even a 503 isn't tried again here, since the first report may have arrived.
  expect(service.requests).toHaveLength(1)
})

test('the use of copilots is told for people who agreed to it alone', async () => {
  const { setRendererApplication } = await import('../../platform/application')
  const { platform } = await import('../../platform/desktop/platform')
  const { recordCopilotUsage } = await import('./copilots')
  vi.spyOn(platform, 'getConfig').mockResolvedValue({ uuid: 'installation' })
  // Undefined stands for people who haven't chosen, and counts as a no. The id carries the
  // setting, so the one logged body shows which round sent it.
  for (const allowReportingAndTracking of [false, undefined, true]) {
    setRendererApplication({ settings: { getSettings: () => ({ allowReportingAndTracking }) } } as any)
    await recordCopilotUsage({ id: String(allowReportingAndTracking), action: 'use_copilot' })
  }
  const told = { id: 'true', action: 'use_copilot', device_id: 'installation' }
  expect(service.requests.map(({ body }) => body)).toEqual([told])
})

const keys = (...ids: string[]) => Object.fromEntries(ids.map(id => [id, { apiKey: 'k' }]))
const signedIn = { activeAuthMode: 'oauth', oauth: { accessToken: 'a' } } as const
const painter = { modelId: 'mine', type: 'image' } as const
const HOSTED = 'parlane-ai/Brush 2'
const GEMINI = 'gemini/Nano Banana 2'
const OPENAI = 'openai/GPT Image 2'

// The order of the names is checked too: the hosted service, Gemini, people's own Gemini services,
// OpenAI. A nickname replaces the listed name but keeps its place, so `gpt-image-2` appears as
// Brush before `mine`, which has no nickname and shows its id.
test.each<[string, Partial<Settings>, string[]]>([
  ['nothing', {}, []],
  ['an account and keys', { serviceKey: 'k', providers: keys('openai', 'gemini') }, [HOSTED, GEMINI, OPENAI]],
  [
    'an account, and has hidden its model',
    { serviceKey: 'k', providers: { 'parlane-ai': { excludedModels: ['brush-2'] } } },
    [],
  ],
  [
    'names and models of their own',
    {
      providers: {
        openai: { apiKey: 'k', models: [painter, { ...painter, modelId: 'gpt-image-2', nickname: 'Brush' }] },
      },
    },
    ['openai/Brush', 'openai/mine'],
  ],
  [
    'a service that speaks like Gemini',
    {
      customProviders: [{ id: 'own', name: 'Own', type: 'gemini', isCustom: true }],
      providers: { own: { models: [painter] } },
    },
    ['own/Nano Banana 2', 'own/mine'],
  ],
])('who has %s can choose among these models for pictures', async (_, settings, names) => {
  const { listImageModelCatalog } = await import('./image-model-catalog')
  const list = async () =>
    (await listImageModelCatalog({ ...createDefaultSettings(), ...settings })).map(
      ({ provider, nickname }) => `${provider}/${nickname}`,
    )
  expect(await list()).toEqual(names)
})

test('without the hosted service keys still paint, and a sign-in to OpenAI does not', async () => {
  const { allowsOpenAIImageModels, listImageModelCatalog } = await import('./image-model-catalog')
  // The lists of models fail as well, so the catalog falls back to the names that the page knows,
  // without the previews.
  service.interfere = () => ({ status: 403, body: {} })
  const models = await listImageModelCatalog({ ...createDefaultSettings(), providers: keys('openai', 'gemini') })
  expect(new Set(models.map(({ provider }) => provider))).toEqual(new Set(['gemini', 'openai']))
  expect(models.filter(({ modelId }) => modelId.includes('preview'))).toEqual([])
  // On the desktop an active sign-in outweighs the key beside it. On the web it doesn't count, and
  // the key paints.
  expect(allowsOpenAIImageModels({ openai: { apiKey: 'k', ...signedIn } }, 'desktop')).toBe(false)
  expect(allowsOpenAIImageModels({ openai: { apiKey: 'k', ...signedIn } }, 'web')).toBe(true)
})
