/*
 * Checks which addresses count as the hosted service, how often a failing request is sent and as
 * which error it surfaces, and who receives the program's headers. The request tests give
 * `createAfetch` a fake fetch, so nothing goes over the network.
 */
import { expect, test, vi } from 'vitest'
import { addresses } from '../addresses'
import { createAfetch, isParlaneAPI } from './hosted-service'

const platform = { type: 'desktop', platform: 'linux', os: 'linux', version: '1.0.0' }

test.each([
  [`${addresses.apiOrigin}/api/models`, true],
  [`${addresses.alternateApiOrigin}/v1`, true],
  [`${addresses.siteOrigin}/api/user/profile`, true],
  [`${addresses.apiOrigin}.evil.test/api`, false],
  ['https://elsewhere.example', false],
])('%s belongs to the hosted service: %s', (url, expected) => expect(isParlaneAPI(url)).toBe(expected))

// A row holds title, status, body, expected number of requests and expected error fields. With
// `retry: 2`, three requests mean that all attempts were used, and one that the first failure was
// final.
test.each<[string, number, unknown, number, object]>([
  [
    'a status of failure is tried again',
    500,
    'busy',
    3,
    { message: 'API Error: Status Code 500, busy', statusCode: 500 },
  ],
  ['a refusal is not, as the service counts them', 400, 'wrong code', 1, { statusCode: 400 }],
  ['nor a closed account', 503, { error: { code: 'account_unavailable' } }, 1, { statusCode: 503 }],
  [
    'a known code is told by its text',
    429,
    { error: { code: 'rate_limit_exceeded' } },
    3,
    { code: 20_005, requestId: 'r1' },
  ],
  [
    'a page of a gateway is told by its status',
    502,
    ' <!doctype html>',
    3,
    { message: 'API Error: Status Code 502, Bad Gateway' },
  ],
])('%s', async (_, status, body, attempts, error) => {
  vi.useFakeTimers()
  const text = typeof body === 'string' ? body : JSON.stringify(body)
  // Builds a new response for each attempt, as a body can be read only once.
  const fetch = vi.fn(async () => new Response(text, { status, headers: { 'x-request-id': 'r1' } }))
  const reply = createAfetch(platform, fetch)(
    `${addresses.apiOrigin}/api`,
    {},
    { retry: 2, parseParlaneRemoteError: true },
  )
  // Attached before the timers run; otherwise the promise would reject while nothing handles it.
  const outcome = expect(reply).rejects.toMatchObject(error)
  await vi.runAllTimersAsync()
  await outcome
  expect(fetch).toHaveBeenCalledTimes(attempts)
  vi.useRealTimers()
})

test('only the hosted service learns about the program', async () => {
  const sent: Headers[] = []
  const afetch = createAfetch(platform, async (_url, init) => {
    sent.push(new Headers(init?.headers))
    return new Response()
  })
  await afetch(addresses.apiOrigin)
  await afetch('https://elsewhere.example')
  // `get` gives null for a header that was not sent.
  expect(sent.map(headers => headers.get('PARLANE-VERSION'))).toEqual(['1.0.0', null])
})
