// The loopback server behind the page: its files, and the bridge as a WebSocket.
// It answers only the page in our own window. That page has a cookie which reached the browser over its private pipe,
// so other programs on the machine, framed pages and pages of other origins get nothing.
import { randomBytes, timingSafeEqual } from 'node:crypto'
import { createServer, type IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import type { WebSocket } from 'ws'
import { type Call, decode, encode, type Reply } from '../../../shared/channels/message'
import { BLOBS } from '../../../shared/channels/store-channels'
import { type Answer, answerBlob, answerFile, pageHeaders } from './page-files'

export const HOST = 'parlane.localhost'
export const ORIGIN = `http://${HOST}`
export const SECRET_COOKIE = 'parlane'

export interface PageServer {
  port: number
  secret: string
  /** Lets a new window's first request wait until `release`: the cookie and the window must be ready before the page. */
  hold(): void
  release(): void
  close(): void
}

export interface PageServerOptions {
  /** Holds index.html. */
  folder: string
  /** Path → text. */
  scripts: Record<string, string>
  connect(send: (message: Reply) => void): PageConnection
  /** By key; null when there is none. */
  readBlob(key: string): Promise<Buffer | null>
}

export interface PageConnection {
  call(channel: string, args: unknown[]): unknown
  closed(): void
}

export async function startPageServer({ folder, scripts, connect, readBlob }: PageServerOptions): Promise<PageServer> {
  const secret = randomBytes(32).toString('hex')
  /** From the start of a window until its page asks for more than itself. */
  let start: { ready: Promise<void>; release(): void } | null = null
  // Loads while the browser starts.
  const webSockets = import('ws').then(
    ({ WebSocketServer }) => new WebSocketServer({ noServer: true, maxPayload: 2 ** 30, perMessageDeflate: false }),
  )

  const server = createServer(async (request, response) => {
    const { status, headers, body } = await answer(request).catch((): Answer => ({ status: 400 }))
    response.writeHead(status, headers).end(body)
  })

  async function answer(request: IncomingMessage): Promise<Answer> {
    const path = new URL(request.url ?? '/', ORIGIN).pathname
    if (request.headers.host !== HOST || request.method !== 'GET') return { status: 403 }
    if (hasSecret(request, secret)) start = null
    else if (start && path === '/')
      await start.ready // sent before the browser had the cookie
    else return { status: 403 }
    if (Object.hasOwn(scripts, path)) return { status: 200, headers: pageHeaders('.js'), body: scripts[path] }
    if (path.startsWith(BLOBS)) return answerBlob(await readBlob(decodeURIComponent(path.slice(BLOBS.length))))
    return answerFile(folder, path, request)
  }

  server.on('upgrade', async (request: IncomingMessage, socket: Duplex, head) => {
    socket.on('error', () => {}) // whoever asked has gone
    const { host, origin } = request.headers
    if (host !== HOST || origin !== ORIGIN || !hasSecret(request, secret)) {
      return socket.end('HTTP/1.1 403 Forbidden\r\nconnection: close\r\n\r\n')
    }
    ;(await webSockets).handleUpgrade(request, socket, head, serve)
  })

  function serve(socket: WebSocket): void {
    const send = (message: Reply) => {
      if (socket.readyState === socket.OPEN) socket.send(encode(message))
    }
    const page = connect(send)
    socket.on('close', () => page.closed())
    socket.on('error', () => {}) // a broken frame; the socket closes
    socket.on('message', async (data: Buffer, binary) => {
      const call = readCall(binary ? data : data.toString())
      if (!call) return socket.close(1007)
      try {
        send({ id: call.id, result: await page.call(call.channel, call.args) })
      } catch (error) {
        send({ id: call.id, error: describe(error) })
      }
    })
  }

  await new Promise<void>((listening, fail) => server.once('error', fail).listen(0, '127.0.0.1', listening))
  const address = server.address()
  if (!address || typeof address === 'string') throw new Error('The page server has no port')
  return {
    port: address.port,
    secret,
    hold() {
      let release = () => {}
      const ready = new Promise<void>(resolve => {
        release = resolve
      })
      start = { ready, release }
    },
    release: () => start?.release(),
    close() {
      void webSockets.then(({ clients }) => {
        for (const socket of clients) socket.terminate()
      })
      server.closeAllConnections()
      server.close()
    },
  }
}

function hasSecret(request: IncomingMessage, secret: string): boolean {
  const given = new RegExp(`(?:^|; )${SECRET_COOKIE}=(\\w+)`).exec(request.headers.cookie ?? '')?.[1] ?? ''
  return given.length === secret.length && timingSafeEqual(Buffer.from(given), Buffer.from(secret))
}

function readCall(data: string | Buffer): Call | null {
  try {
    const call = decode(data)
    return isCall(call) ? call : null
  } catch {
    return null // not from our bridge
  }
}

function isCall(value: unknown): value is Call {
  if (typeof value !== 'object' || value === null) return false
  return (
    'id' in value &&
    'channel' in value &&
    'args' in value &&
    Array.isArray(value.args) &&
    typeof value.id === 'number' &&
    typeof value.channel === 'string'
  )
}

function describe(error: unknown) {
  if (!(error instanceof Error)) return { name: 'Error', message: String(error) }
  const code =
    'code' in error && (typeof error.code === 'string' || typeof error.code === 'number') ? error.code : undefined
  return { name: error.name, message: error.message, code }
}
