/*
 * Exercises the sign-in from the choice of credential to the request that leaves, with a fake
 * store and a fake `apiRequest` that records what it is sent. Most cases go through
 * `createSignIn`; the stream reader is also tested by itself, and the last case goes through a
 * whole model object. `setUp` gives each test its own recorder and mocks, so that counts of calls
 * don't mix.
 */
import { expect, test, vi } from 'vitest'
import type { OAuthCredentials, ProviderSettings } from '../../providers/provider-records'
import type { ModelDependencies } from '../call/model-dependencies'
import { getModel } from '../get-model'
import { bufferCodexStream } from './codex'
import { createSignIn } from './sign-in'

const soon = (seconds: number) => Date.now() + seconds * 1000
/**
 * A key is present as well, so the tests can tell whether the token really takes its place.
 */
const signedIn = (oauth: OAuthCredentials): ProviderSettings => ({ apiKey: 'key', activeAuthMode: 'oauth', oauth })

function setUp(status = 200, answer = '{}') {
  const requests: { url: string; headers?: Record<string, string>; body?: unknown }[] = []
  // The renewed token lasts an hour, well beyond the 120 seconds before its end at which it would
  // be renewed again.
  const oauth = {
    refreshCredential: vi.fn(async () => ({ accessToken: 'new', expiresAt: soon(3600) })),
    persistCredential: vi.fn(async () => {}),
    clearCredential: vi.fn(async () => {}),
  }
  const apiRequest = async (request: (typeof requests)[number]) => {
    requests.push(request)
    // Each request gets a new `Response`, since a body can be read only once.
    return new Response(answer, { status })
  }
  const dependencies = { oauth, platformType: 'desktop', request: { apiRequest } } as unknown as ModelDependencies
  return { requests, oauth, dependencies }
}

// The two cases stand one second on either side of `REFRESH_EARLY_MS`, which is 120 s: 119 is due
// for renewal, 121 is not yet.
test.each([
  [119, 1],
  [121, 0],
])('a token that ends in %i s is renewed %i times, however many ask at once', async (seconds, renewals) => {
  const { requests, oauth, dependencies } = setUp()
  const signIn = createSignIn('claude', signedIn({ accessToken: 'old', expiresAt: soon(seconds) }), dependencies)
  const ask = () => signIn?.fetch('https://a.example/v1/messages', { method: 'POST', headers: { 'x-api-key': 'key' } })
  // Both requests start before the renewal has ended, so the second must join the promise that the
  // first has set.
  await Promise.all([ask(), ask()])
  expect(oauth.persistCredential).toHaveBeenCalledTimes(renewals)
  const token = renewals ? 'new' : 'old'
  // The comparison is exact, so it also proves that `x-api-key` was removed.
  expect(requests.map(({ headers }) => headers)).toEqual(Array(2).fill({ authorization: `Bearer ${token}` }))
  expect(signIn?.accessToken).toBe(token)
})

test('what a service refuses is taken away, and only that', async () => {
  const { oauth, dependencies } = setUp(403)
  // Without `expiresAt` a token is not renewed, so the refused one is the very one that was
  // stored.
  const refused = { accessToken: 'old' }
  await createSignIn('minimax', signedIn(refused), dependencies)?.fetch('https://a.example/v1/chat/completions')
  expect(oauth.clearCredential).toHaveBeenCalledExactlyOnceWith('minimax', refused)
})

// Three ways to get undefined: no store for credentials, a provider id that is not in the map of
// sign-ins, and a user who has chosen the key.
test('nobody signs in where that can’t be renewed, nor to a provider of their own', () => {
  const { dependencies } = setUp()
  const settings = signedIn({ accessToken: 'a' })
  expect(createSignIn('claude', settings, { ...dependencies, oauth: undefined })).toBeUndefined()
  expect(createSignIn('custom-1', settings, dependencies)).toBeUndefined()
  expect(createSignIn('claude', { ...settings, activeAuthMode: 'apikey' }, dependencies)).toBeUndefined()
})

test('a whole reply of a subscription comes out of its stream', async () => {
  // The first event is of a type that the reader skips, so the reply must come from the second.
  const stream =
    'data: {"type":"response.created","response":{}}\n\ndata: {"type":"response.completed","response":{"id":"r"}}\n'
  const { requests, dependencies } = setUp(200, stream)
  const signIn = createSignIn(
    'openai-responses',
    signedIn({ accessToken: 'a', extra: { accountId: 'me' } }),
    dependencies,
  )
  const ask = (body: object) =>
    signIn?.fetch('https://a.example/v1/responses', { method: 'POST', body: JSON.stringify(body) })
  // The caller didn't ask for a stream, so the last event's response comes back as plain JSON; the
  // next request did ask, and gets the stream untouched.
  expect(await (await ask({ model: 'm' }))?.json()).toEqual({ id: 'r' })
  expect(await (await ask({ model: 'm', stream: true, instructions: 'Be brief' }))?.text()).toBe(stream)
  // What leaves is the same for both but for the instructions: `stream` is true even where the
  // caller left it out, and the default text stands in only where none was given.
  expect(requests.map(({ url, headers, body }) => [new URL(url).pathname, headers, JSON.parse(String(body))])).toEqual(
    ['You are a helpful assistant.', 'Be brief'].map(instructions => [
      '/backend-api/codex/responses',
      { authorization: 'Bearer a', 'chatgpt-account-id': 'me' },
      { model: 'm', store: false, stream: true, instructions },
    ]),
  )
})

// An incomplete reply passes unchanged, a failed one has `type` and `code` filled in, and a stream
// without a closing event yields an error of its own.
test.each([
  ['response.incomplete', { id: 'r' }, { id: 'r' }],
  ['response.failed', { error: { message: 'No' } }, { error: { message: 'No', type: 'error', code: 'unknown' } }],
  [
    'response.created',
    {},
    { error: { message: 'Failed to parse streaming response from Codex endpoint', type: 'error', code: 'unknown' } },
  ],
])('a stream that ends with %s tells how', async (type, response, result) => {
  // The broken line comes after the event and must not wipe out the result already found. Both
  // kinds of line ending occur.
  const stream = `data: ${JSON.stringify({ type, response })}\r\n\r\ndata: broken\n\ndata: [DONE]\n`
  expect(await bufferCodexStream(new Response(stream))).toEqual(result)
})

test.each([
  ['oauth', 'claude-code-20250219,oauth-2025-04-20'],
  ['apikey', undefined],
] as const)('Claude is told of a sign-in only where one is used: %s', async (activeAuthMode, abilities) => {
  const { requests, dependencies } = setUp(200, '{"data":[]}')
  const settings = { ...signedIn({ accessToken: 'a' }), activeAuthMode }
  const model = getModel(
    { provider: 'claude', modelId: 'm' },
    { providers: { claude: settings } },
    { uuid: 'test' },
    dependencies,
  )
  await model.listModels?.()
  // The list has one element, so exactly one request was made; with a key, the header must be
  // absent.
  expect(requests.map(({ headers }) => headers?.['anthropic-beta'])).toEqual([abilities])
})
