import { once } from 'node:events'
import { createServer, type IncomingMessage, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { describe, expect, onTestFinished, test } from 'vitest'
import { openChannels } from '../door/door'
import { createDirectRequestService, DesktopDirectRequestManager } from './direct-requests'
import { request, setProxy } from './network'

async function serve(answer: RequestListener) {
  const server = createServer(answer).listen(0, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  return Object.assign(server, { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}` })
}

const bodyOf = async (incoming: IncomingMessage) => Buffer.concat(await incoming.toArray()).toString()

const start = (requestId: string, url: string, rest: object = {}) => ({
  requestId,
  url,
  method: 'GET',
  headers: {},
  ...rest,
})

describe('a direct request', () => {
  test('gives its answer piece by piece while it comes, to its own page only', async () => {
    let finish = () => {}
    const { url } = await serve(async (incoming, answer) => {
      answer.writeHead(201, 'Made', { 'x-method': `${incoming.method} ${await bodyOf(incoming)}` })
      answer.write('first')
      finish = () => answer.end('last')
    })
    const manager = new DesktopDirectRequestManager()
    const head = await manager.start(1, start('a', url, { method: 'POST', body: new TextEncoder().encode('bytes') }))
    expect(head).toMatchObject({ status: 201, statusText: 'Made', hasBody: true })
    expect(head.headers).toContainEqual(['x-method', 'POST bytes'])
    await expect(manager.start(1, start('a', url))).rejects.toThrow('Desktop direct request already exists: a')
    await expect(manager.read(2, 'a')).rejects.toThrow('Desktop direct request belongs to another renderer: a')

    const read = async () => {
      const piece = await manager.read(1, 'a')
      return piece.done ? null : new TextDecoder().decode(piece.chunk)
    }
    expect(await read()).toBe('first')
    finish()
    expect(await read()).toBe('last')
    expect(await read()).toBeNull()
    await expect(manager.read(1, 'a')).rejects.toThrow('Desktop direct request not found: a')
  })

  test('that has no body, fails or is no web request leaves nothing behind', async () => {
    const { url } = await serve((incoming, answer) => {
      if (incoming.url === '/broken') incoming.destroy()
      else answer.writeHead(204).end()
    })
    const manager = new DesktopDirectRequestManager()
    expect(await manager.start(1, start('a', url))).toMatchObject({ status: 204, hasBody: false })
    await expect(manager.start(1, start('a', `${url}/broken`))).rejects.toThrow()
    await expect(manager.start(1, start('a', 'file:///etc/passwd'))).rejects.toThrow(
      'Unsupported desktop direct request protocol: file:',
    )
    await expect(manager.read(1, 'a')).rejects.toThrow('not found')
    manager.cancel(1, 'a')
  })

  test('ends at the service when it is cancelled, and when its page is gone', async () => {
    const gone: string[] = []
    const { url } = await serve((incoming, answer) => {
      answer.on('close', () => gone.push(incoming.url ?? ''))
      answer.write('a beginning')
    })
    const handlers = new Map<string, (window: unknown, value: unknown) => Promise<unknown>>()
    const shell = { handle: (name: string, run: any) => handlers.set(name, run) }
    openChannels(shell as any, createDirectRequestService().answers ?? {})
    let page = new AbortController()
    const ask = async (channel: string, value: unknown) =>
      handlers.get(`desktop-direct-request:${channel}`)?.({ pageGone: page.signal }, value)

    await ask('start', start('a', `${url}/a`))
    await ask('read', 'a')
    const reading = expect(ask('read', 'a')).rejects.toThrow()
    await ask('cancel', 'a')
    await reading
    await expect.poll(() => gone).toEqual(['/a'])

    for (const id of ['b', 'c']) {
      await ask('start', start(id, `${url}/${id}`))
      page.abort()
      page = new AbortController()
      await expect(ask('read', id)).rejects.toThrow('not found')
    }
    await expect.poll(() => gone).toEqual(['/a', '/b', '/c'])
  })
})

test('a redirect to another origin gets no credentials', async () => {
  const seen: object[] = []
  const other = await serve(async (incoming, answer) => {
    const { 'x-api-key': key, authorization, 'x-client': client } = incoming.headers
    seen.push({ method: incoming.method, key, authorization, client, body: await bodyOf(incoming) })
    answer.end('there')
  })
  const first = await serve(async (incoming, answer) => {
    await bodyOf(incoming)
    const location = incoming.url === '/one' ? '/two' : `${other.url}/x`
    if (incoming.url === '/two') expect(incoming.headers['x-api-key']).toBe('secret')
    answer.writeHead(incoming.url === '/see-other' ? 303 : 307, { location }).end()
  })
  for (const path of ['/one', '/see-other']) {
    const headers = { 'x-api-key': 'secret', authorization: 'Bearer x', 'x-client': 'parlane' }
    const answer = await request(first.url + path, { method: 'POST', body: 'question', headers })
    expect(await answer.text()).toBe('there')
  }
  expect(seen).toEqual([
    { method: 'POST', client: 'parlane', body: 'question' },
    { method: 'GET', client: 'parlane', body: '' },
  ])
})

test('requests go through the proxy that is set, those to local addresses never', async () => {
  const { url } = await serve((_, answer) => answer.end('reached directly'))
  const asked: (string | undefined)[] = []
  const proxy = await serve((incoming, answer) => {
    asked.push(incoming.url)
    if (incoming.url?.endsWith('/endless')) answer.write('a beginning')
    else answer.end('through the proxy')
  })
  onTestFinished(() => setProxy(null))

  await setProxy(proxy.url.replace('http://', ''))
  expect(await (await request('http://service.example/', {})).text()).toBe('through the proxy')
  expect(await (await fetch('http://service.example/')).text()).toBe('through the proxy')
  expect(asked).toEqual(['http://service.example/', 'http://service.example/'])
  expect(await (await request(url, {})).text()).toBe('reached directly')
  expect(await (await fetch(url)).text()).toBe('reached directly')
  expect(asked).toHaveLength(2)

  // A reply that is still running neither ends nor holds up the change.
  const running = await request('http://service.example/endless', {})
  await setProxy(proxy.url)
  const reader = running.body?.getReader()
  expect(new TextDecoder().decode((await reader?.read())?.value)).toBe('a beginning')

  await expect(setProxy('http://')).rejects.toThrow()
  expect(await (await request('http://service.example/again', {})).text()).toBe('through the proxy')
})
