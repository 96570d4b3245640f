/*
 * Runs `boundedAnswer` against a local server that gives a short, a packed or an endless answer,
 * chosen by path.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { gzipSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import { boundedAnswer } from './bounded-answer'

/** What unpacks to a thousand times its size. */
const packed = gzipSync(Buffer.alloc(20_000_000))

test('an answer is read to its end, but neither one that never ends nor one that unpacks to too much', async () => {
  let isLeft = false
  const server = createServer(({ url }, response) => {
    if (url === '/packed') return response.setHeader('content-encoding', 'gzip').end(packed)
    if (url === '/short') return response.end('{"ok":"ü"}')
    const write = () => {
      // Writes until the buffer is full; `drain` then starts it again. Without the `destroyed`
      // check it could go on after the client has left.
      while (!response.destroyed && response.write('x'.repeat(100_000)));
    }
    response.on('drain', write).on('close', () => {
      isLeft = true
    })
    write()
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close().closeAllConnections())
  const ask = (path: string) => fetch(`http://127.0.0.1:${(server.address() as AddressInfo).port}/${path}`)

  expect(await boundedAnswer(await ask('short')).json()).toEqual({ ok: 'ü' })
  // A null body skips the counter and reads as empty text.
  expect(await boundedAnswer(new Response(null)).text()).toBe('')
  await expect(boundedAnswer(await ask('packed')).text()).rejects.toThrow('more than')
  await expect(boundedAnswer(await ask('endless'), 1_000_000, 'Too long').text()).rejects.toThrow('Too long')
  // The server notices the closed connection a little later, hence the polling.
  await expect.poll(() => isLeft).toBe(true)
})
