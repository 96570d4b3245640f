import { expect, test } from 'vitest'
import { until } from '../../../tests/app/desktop'
import { freePort } from '../../../tests/app/program'
import { openChannels } from '../door/door'
import { createOAuthService } from './oauth-service'

const port = await freePort()
const service = createOAuthService({ shell: { open: async () => {} } })
const handlers = new Map<string, (window: unknown, ...values: unknown[]) => Promise<unknown>>()
openChannels({ handle: (name: string, run: any) => handlers.set(name, run) } as any, service.answers ?? {})

const window = { pageGone: new AbortController().signal }

/** What the page is told, whether it went well or not. */
const waitForCallback = async () =>
  handlers
    .get('oauth:mcp-wait-callback')?.(window, port, 's')
    .catch((error: Error) => error.message)

/** The browser's way back, as soon as somebody waits for it. */
async function comeBack(address: string): Promise<string> {
  const response = await until(() => fetch(`http://127.0.0.1:${port}${address}`).catch(() => null))
  return `${response.status} ${await response.text()}`
}

test.each([
  ['/callback?code=c&state=s&iss=i', '200 .*Authorization successful!', { code: 'c', state: 's', iss: 'i' }],
  ['/callback?code=c&state=s&iss=', '200 .*Authorization successful!', { code: 'c', state: 's' }],
  ['/callback?error=denied&error_description=Not+you&code=c&state=s', '200 .*failed', 'OAuth error: denied - Not you'],
  ['/callback?state=s', '400 .*Missing', 'Missing authorization code in callback'],
])('the browser that comes back to %s is answered, and so is the page', async (address, shown, told) => {
  const waiting = waitForCallback()
  expect(await comeBack('/favicon.ico?code=other')).toBe('404 Not found')
  expect(await comeBack('//')).toBe('404 Not found')
  for (const foreign of ['code=other&state=other', 'code=other', 'error=other'])
    expect(await comeBack(`/callback?${foreign}`)).toMatch('403')
  expect(await comeBack(address)).toMatch(new RegExp(shown))
  expect(await waiting).toEqual(told)
})

test('who signs in to another server meanwhile gets the port', async () => {
  const first = waitForCallback()
  await comeBack('/favicon.ico')
  const second = waitForCallback()
  expect(await first).toBe('OAuth login aborted')
  await comeBack('/callback?code=second&state=s')
  expect(await second).toEqual({ code: 'second', state: 's' })
  const third = waitForCallback()
  await comeBack('/favicon.ico')
  service.stop?.()
  expect(await third).toBe('OAuth login aborted')
})
