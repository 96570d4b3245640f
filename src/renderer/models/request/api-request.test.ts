/*
 * Sends real requests to a model service that runs locally, and checks what arrives there and
 * which errors come back. Requests that take the way through the main process meet the real
 * manager of that process, called directly instead of over a bridge. The names of those calls are
 * logged, so a test can tell which of the two ways a request took.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { startModelService } from '../../../../tests/services/model-service'
import { isRetryableStatusError } from '../../../shared/models/call/provider-errors'
import { createAfetch } from '../../../shared/models/hosted-service'
import { apiRequest, fetchForHostedService } from './api-request'
import type * as DirectRequests from './desktop-direct-request'

/** Answers in the place of the bridge, which there is none of here. */
const mainProcess = vi.hoisted(() => ({ calls: [] as string[] }))
// Only the bridge is exchanged: the page's own half stays the real one, and the platform's bridge
// that callers pass in is ignored.
vi.mock('./desktop-direct-request', async importOriginal => {
  const { desktopDirectRequest } = await importOriginal<typeof DirectRequests>()
  const { DesktopDirectRequestManager } = await import('../../../main/network/direct-requests')
  const manager = new DesktopDirectRequestManager()
  const invoke = async (channel: string, argument: never) => {
    mainProcess.calls.push(channel)
    // The part of the channel's name after the colon is the manager's method.
    return manager[channel.split(':')[1] as 'start' | 'read' | 'cancel'](1, argument)
  }
  const bridge = { invoke, hasMainProcess: true } as Parameters<typeof desktopDirectRequest>[0]
  return { desktopDirectRequest: (_: unknown, request: never) => desktopDirectRequest(bridge, request) }
})

beforeEach(() => {
  // The log is shared by all tests here, and some ask whether it stayed empty.
  mainProcess.calls.length = 0
})

test.each([
  [503, true],
  [404, false],
])('an answer with status %i is a failure, which a later request may mend: %s', async (status, mends) => {
  const service = await startModelService()
  service.script({ status, body: { error: { message: 'Not now' } } })
  const error = await apiRequest.post(`${service.origin}/v1/chat/completions`, {}, '{}').catch(error => error)
  await service.close()
  expect(error).toMatchObject({ statusCode: status, responseBody: expect.stringContaining('Not now') })
  expect(isRetryableStatusError(error)).toBe(mends)
  // Up to three retries are the default, but they are for failed connections. A status is an
  // answer, so even a 503 is asked for once, and trying again is left to the caller.
  expect(service.requests).toHaveLength(1)
})

test('half an emoji is replaced, and a text that only speaks of one stays', async () => {
  const service = await startModelService()
  const messages = [{ role: 'user', content: 'cut \ud83d, whole 😀, written \\ud83d' }]
  await apiRequest.post(`${service.origin}/v1/chat/completions`, {}, JSON.stringify({ model: 'm', messages }))
  await service.close()
  expect(service.requests[0]?.body).toMatchObject({
    messages: [{ content: 'cut \uFFFD, whole 😀, written \\ud83d' }],
  })
})

test('a long request arrives as it was written, wherever an emoji stands in it', async () => {
  const service = await startModelService()
  onTestFinished(() => service.close())
  // An emoji takes two units of a string. The extra letter moves them all by one, so a body that
  // is cut at a fixed place would split an emoji in one of the two runs.
  for (const start of ['', 'x']) {
    const text = start + '😀'.repeat(600_000)
    await apiRequest.post(`${service.origin}/v1/chat/completions`, {}, JSON.stringify({ model: 'm', text }))
    // Compared down to a boolean, so that a failure does not print more than a million characters.
    expect(service.requests.at(-1)?.body.text === text).toBe(true)
    expect(service.requests.at(-1)?.headers['content-type']).toBe('application/json')
  }
})

test.each([false, true])('a photo arrives as the file that it is (by way of the main process: %s)', async useProxy => {
  const service = await startModelService()
  onTestFinished(() => service.close())
  // The form is turned into bytes before it is sent, and the border between its parts is named
  // only in the content type made along with them. If the two did not belong together, the service
  // could not find the photo.
  const form = new FormData()
  form.append('prompt', 'Paint it red')
  form.append('image', new Blob([new Uint8Array(3000)], { type: 'image/png' }))
  const headers = { authorization: 'Bearer k' }
  await apiRequest.post(`${service.origin}/v1/images/edits`, headers, form, { useProxy })
  expect(service.requests[0]).toMatchObject({
    headers,
    body: { prompt: 'Paint it red', image: [{ type: 'image/png', size: 3000 }] },
  })
  expect(mainProcess.calls.length > 0).toBe(useProxy)
})

test('a request that no service can have is told from one whose answer is lost', async () => {
  const service = await startModelService({ other: () => ({ isLost: true, body: null }) })
  // Without retries, since a lost connection would otherwise be tried again and the count at the
  // end would not be one.
  const order = (origin: string) =>
    apiRequest.post(`${origin}/v1/images/generations`, {}, '{}', { useProxy: true, retry: 0 }).catch(error => error)
  expect(await order(service.origin)).toMatchObject({ name: 'NetworkError', isUnsent: false })
  // From here on nobody listens at this address, so the connection itself fails and nothing can
  // have been sent.
  await service.close()
  expect(await order(service.origin)).toMatchObject({ name: 'NetworkError', isUnsent: true })
  // Names under .invalid never resolve, so this one fails before there is a connection.
  expect(await order('http://nowhere.invalid')).toMatchObject({ name: 'NetworkError', isUnsent: true })
  expect(service.requests).toHaveLength(1)
})

test.each([
  ['a question', 10],
  ['pictures, which leave through the main process', 1_000_000],
])('the hosted service gets %s, and nobody whom it names instead', async (_, length) => {
  // A 307 asks for the same method and body at the new address, so following it would hand the
  // whole text on.
  const moved = { status: 307, headers: { location: '/elsewhere' }, body: {} }
  const service = await startModelService({ other: ({ path }) => (path === '/moved' ? moved : { body: {} }) })
  onTestFinished(() => service.close())
  const info = { type: 'desktop', platform: 'linux', os: 'Linux', version: '1' }
  const ask = (path: string) =>
    createAfetch(info, fetchForHostedService)(`${service.origin}${path}`, {
      method: 'POST',
      body: JSON.stringify({ text: 'x'.repeat(length) }),
    })
  expect(await (await ask('/here')).json()).toEqual({})
  expect(service.requests[0]?.body.text).toHaveLength(length)
  // The way changes above 262,144 characters; the number here only has to lie between the two
  // lengths of the table.
  expect(mainProcess.calls.length > 0).toBe(length > 100_000)
  await expect(ask('/moved')).rejects.toThrow('sends its requests on to another address')
  // Had the redirect been followed, /elsewhere would be in this list.
  expect(service.requests.map(({ path }) => path)).toEqual(['/here', '/moved'])
})
