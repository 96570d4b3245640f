// The page's half of a direct request against that of the main process.
import { once } from 'node:events'
import { type AddressInfo, createServer } from 'node:net'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { type ModelService, startModelService } from '../../../../tests/services/model-service'
import type { Bridge } from '../../../bridge/bridge'
import { DesktopDirectRequestManager } from '../../../main/network/direct-requests'
import { openConnection } from '../../../shared/models/connection'
import { desktopDirectRequest } from './desktop-direct-request'
import { serializeRequestBody } from './request-body'

let service: ModelService
// One service for all tests, which is why they look at its last request and not at its first.
beforeAll(async () => {
  service = await startModelService()
})
afterAll(() => service.close())

/**
 * Joins the page's half to a fresh manager without a bridge between processes, and logs the name
 * of each call in order.
 */
function connect() {
  const manager = new DesktopDirectRequestManager()
  const calls: string[] = []
  const invoke = async (channel: string, argument: never) => {
    const name = channel.split(':')[1] as 'start' | 'read' | 'cancel'
    calls.push(name)
    return manager[name](1, argument)
  }
  return { bridge: { invoke, hasMainProcess: true } as Pick<Bridge, 'invoke' | 'hasMainProcess'>, calls }
}

/**
 * A function, because the service has no address until it has started.
 */
const chat = (signal?: AbortSignal) => ({
  url: `${service.origin}/v1/chat/completions`,
  method: 'POST',
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify({ model: 'm', stream: true, messages: [{ role: 'user', content: 'Grüße' }] }),
  signal,
})

test('an answer arrives whole, and the request is over', async () => {
  const { bridge, calls } = connect()
  service.script('Grüße zurück')
  const response = await desktopDirectRequest(bridge, chat())
  expect(response.headers.get('content-type')).toContain('text/event-stream')
  expect(await response.text()).toContain('zurück')
  expect(service.requests.at(-1)?.asked?.messages[0]?.text).toBe('Grüße')
  // An answer read to its end takes its listener off the signal and sends no cancel, as there is
  // nothing left to end.
  expect(calls).not.toContain('cancel')
})

test.each<[string, (stop: AbortController, response: Response) => unknown]>([
  ['a stop while it is read', stop => stop.abort()],
  ['a reader that goes away', (_, response) => response.body?.cancel()],
])('%s ends the request, once', async (_, leave) => {
  const { bridge, calls } = connect()
  // The stall keeps the answer open after its first piece, so that there is still something to
  // leave.
  service.script([{ text: ['Well'] }, 'stall'])
  const stop = new AbortController()
  const response = await desktopDirectRequest(bridge, chat(stop.signal))
  await leave(stop, response)
  expect(await service.requests.at(-1)?.ended).toMatchObject({ how: 'left' })
  // A second abort must not cancel again. After a reader's leaving the listener is already gone,
  // and a signal that was aborted before does not fire twice.
  stop.abort()
  expect(calls.filter(call => call === 'cancel')).toHaveLength(1)
})

test('a stop before the first answer', async () => {
  const { bridge } = connect()
  service.script(['stall'])
  const stop = new AbortController()
  const before = service.requests.length
  const response = desktopDirectRequest(bridge, chat(stop.signal))
  const outcome = expect(response).rejects.toMatchObject({ name: 'AbortError' })
  // Waits until the request has reached the service. An earlier stop could be caught before the
  // start call, and then nothing would have to be ended over there.
  while (service.requests.length === before) await new Promise(resolve => setImmediate(resolve))
  stop.abort()
  await outcome
  expect(await service.requests.at(-1)?.ended).toMatchObject({ how: 'left' })
})

test('a connection that breaks in mid-answer fails the reader', async () => {
  const { bridge } = connect()
  // The pause lets the head and the first piece through before the break, so that the failure
  // meets the reader and not the call that starts the request.
  service.script([{ text: ['Well'] }, { pause: 20 }, 'break'])
  const response = await desktopDirectRequest(bridge, chat())
  await expect(response.text()).rejects.toThrow()
})

test.each<[string, (url: string) => Promise<Response>]>([
  ['for the page', url => desktopDirectRequest(connect().bridge, { url, method: 'GET', headers: {} })],
  ['for the main process itself', url => openConnection({ url }, init => fetch(url, init))],
])('an answer counts whatever words stand beside its status, %s', async (_, ask) => {
  const server = createServer(socket => {
    // The words beside the status are Cyrillic letters that look like OK. A Response refuses such
    // a text as its statusText, so the page's half passes on only the status and the headers. A
    // bare socket is used because Node's own HTTP server refuses to write them.
    socket.once('data', () => socket.end('HTTP/1.1 200 ОК\r\nContent-Length: 4\r\nConnection: close\r\n\r\nYes.'))
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  server.listen(0, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
  const response = await ask(`http://127.0.0.1:${(server.address() as AddressInfo).port}`)
  expect([response.status, await response.text()]).toEqual([200, 'Yes.'])
})

/**
 * The view shares its buffer with all four bytes but covers two. Sending the buffer behind it
 * would give 1 to 4 instead of 2 and 3.
 */
const bytes = new Uint8Array([1, 2, 3, 4])
test.each<[string, RequestInit['body'], unknown]>([
  ['nothing', undefined, undefined],
  ['form values', new URLSearchParams({ a: '1 2' }), 'a=1+2'],
  ['a blob', new Blob([bytes]), bytes],
  ['a view of a buffer', bytes.subarray(1, 3), new Uint8Array([2, 3])],
])('%s can cross to the main process', async (_, body, crossed) => {
  expect(await serializeRequestBody(body)).toEqual(crossed)
})
