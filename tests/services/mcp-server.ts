// An MCP server for tests: a program when it is started by itself, and a service on this machine with `startMcpService`.
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { createMcpHandler, McpServer } from '@modelcontextprotocol/server'
import { serveStdio } from '@modelcontextprotocol/server/stdio'
import { z } from 'zod'

/** One black dot. */
const PICTURE = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNgAAAAAgABSK+kcQAAAABJRU5ErkJggg=='

/**
 * Passed on as a factory, so it must be able to build any number of servers; they share nothing
 * but the process they run in.
 */
function createTestServer(): McpServer {
  const server = new McpServer({ name: 'test', version: '1.0.0' })
  const text = (value: string) => ({ content: [{ type: 'text' as const, text: value }] })
  server.registerTool(
    'weather',
    { description: 'Tells the weather of a town', inputSchema: z.object({ town: z.string() }) },
    ({ town }) => text(`It is raining in ${town}.`),
  )
  // Shows which environment reached the server's process. A variable that is set but empty comes
  // back empty, not as "not set".
  server.registerTool('variable', { inputSchema: z.object({ name: z.string() }) }, ({ name }) =>
    text(process.env[name] ?? 'not set'),
  )
  // For answers of a chosen length: a count of 3 gives "xxx". A negative count makes `repeat`
  // throw.
  server.registerTool('letters', { inputSchema: z.object({ count: z.number() }) }, ({ count }) =>
    text('x'.repeat(count)),
  )
  server.registerTool('picture', { title: 'A picture' }, () => ({
    content: [{ type: 'image', data: PICTURE, mimeType: 'image/png' }],
  }))
  server.registerTool('fail', {}, () => {
    throw new Error('There is no weather today')
  })
  // The promise stays open for good, so the call lasts until the client gives up.
  server.registerTool('wait', {}, () => new Promise(() => {}))
  // Writes to stderr because stdout carries the protocol. Use it with the program from
  // `mcpProgram`: in `startMcpService` the server lives in the test's own process, which would
  // exit.
  server.registerTool('crash', {}, () => {
    console.error('Out of memory')
    process.exit(1)
  })
  return server
}

/** How the settings name this file as a program. */
export function mcpProgram(env: Record<string, string> = {}) {
  // Node needs tsx to run this TypeScript file. Both paths are absolute, so the working directory
  // does not matter.
  const args = ['--import', import.meta.resolve('tsx'), fileURLToPath(import.meta.url)]
  return { type: 'stdio' as const, command: process.execPath, args, env }
}

export interface McpService {
  url: string
  /** Every request, the oldest first. */
  requests: Request[]
  close(): void
}

/** Answers in the place of the server, or leaves the request to it. */
type Gate = (request: Request) => Response | undefined | Promise<Response | undefined>

/**
 * Turns each Node request into a web `Request`, notes it, offers it to the gate and, if the gate
 * returns nothing, hands it to the MCP handler.
 */
export async function startMcpService(gate: Gate = () => undefined): Promise<McpService> {
  const requests: Request[] = []
  const handler = createMcpHandler(createTestServer)
  const server = createServer(async (incoming, response) => {
    const { method, headers, url } = incoming
    // Read for POST alone, since a `Request` with the method GET may not have a body.
    const body = method === 'POST' ? await buffer(incoming) : undefined
    const address = new URL(url ?? '/', `http://${headers.host}`)
    const request = new Request(address, { method, headers: headers as HeadersInit, body })
    // A body can be read once, so the list and the gate get copies and the handler keeps the
    // original. Noted before the gate is asked, so refused requests are in the list too.
    requests.push(request.clone())
    const answer = (await gate(request.clone())) ?? (await handler.fetch(request))
    response.writeHead(answer.status, Object.fromEntries(answer.headers))
    // Written piece by piece, so that an event stream reaches the client while it is still open.
    // An answer without a body writes nothing.
    for await (const piece of answer.body ?? []) response.write(piece)
    response.end()
  })
  // Port 0 lets the system pick a free one, which `address()` knows once the server listens.
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`,
    requests,
    close() {
      server.close()
      // Without this an open event stream would keep the server from closing.
      server.closeAllConnections()
    },
  }
}

/** Lets in only who has signed in. Whoever opens the page for that is signed in at once. */
export function signInGate({ accepted = 'Bearer token' } = {}): Gate {
  // Plays both the guarded service and the server that signs people in. The paths for signing in
  // are answered without a token; anything else must carry the accepted header or gets 401.
  return async request => {
    if (request.method === 'OPTIONS') return new Response(null, { status: 204 }) // A browser asks before it asks.
    const { origin, pathname, searchParams } = new URL(request.url)
    switch (pathname) {
      case '/.well-known/oauth-protected-resource/mcp':
        return Response.json({ resource: `${origin}/mcp`, authorization_servers: [origin] })
      case '/.well-known/oauth-authorization-server':
        return Response.json({
          issuer: origin,
          authorization_endpoint: `${origin}/authorize`,
          token_endpoint: `${origin}/token`,
          registration_endpoint: `${origin}/register`,
          response_types_supported: ['code'],
          code_challenge_methods_supported: ['S256'],
        })
      case '/register':
        return Response.json({ ...(await request.json()), client_id: 'client' }, { status: 201 })
      case '/authorize': {
        // The state goes back as it came, because the client compares it with the one it sent.
        const answer = new URLSearchParams({ code: 'code', state: searchParams.get('state') ?? '', iss: origin })
        return Response.redirect(`${searchParams.get('redirect_uri')}?${answer}`)
      }
      case '/token':
        // Fits the default of `accepted`. With another value signing in still succeeds, but the
        // token it gives is refused with 401.
        return Response.json({ access_token: 'token', token_type: 'Bearer', refresh_token: 'refresh' })
    }
    return request.headers.get('authorization') === accepted ? undefined : new Response(null, { status: 401 })
  }
}

/** Knows only those who have connected since it last forgot everybody. */
export function forgetfulGate(refusal: { status: number; text: string }) {
  const handler = createMcpHandler(createTestServer)
  let session = 0
  const gate: Gate = async request => {
    // Reads a copy, because the request itself may still go to the handler below.
    const { method } = request.method === 'POST' ? await request.clone().json() : {}
    if (method === 'initialize') {
      const { body, headers } = await handler.fetch(request)
      // Built anew to add the session's number to the handler's headers.
      return new Response(body, { headers: { ...Object.fromEntries(headers), 'mcp-session-id': `${session}` } })
    }
    // A request without the header is refused as well, since null equals no number.
    const isKnown = request.headers.get('mcp-session-id') === `${session}`
    return isKnown ? undefined : new Response(refusal.text, { status: refusal.status })
  }
  // Clients that connected under "0" are refused after `forget`, until they initialize again and
  // get "1".
  return { gate, forget: () => ++session }
}

/** Speaks as services did before: answers come over a stream of their own. */
export function oldServiceGate(): Gate {
  // This gate answers everything itself, so it needs a handler of its own; the one in
  // `startMcpService` is not reached.
  const handler = createMcpHandler(createTestServer)
  const encoder = new TextEncoder()
  // Holds the stream that was opened last; a new GET takes the place of the one before.
  let answers: ReadableStreamDefaultController<Uint8Array> | undefined
  const tell = (event: string, data: string) => answers?.enqueue(encoder.encode(`event: ${event}\ndata: ${data}\n\n`))
  return async request => {
    if (request.method === 'GET') {
      const body = new ReadableStream<Uint8Array>({
        start(controller) {
          answers = controller
        },
      })
      // `start` has run inside the constructor, so `answers` is set by now. This first event tells
      // the client where to post its messages.
      tell('endpoint', '/messages')
      return new Response(body, { headers: { 'content-type': 'text/event-stream' } })
    }
    // A client that posts to `/mcp` in the newer way gets 405, the sign to try the older one with
    // GET.
    if (!request.url.endsWith('/messages')) return new Response(null, { status: 405 })
    const headers = { 'content-type': 'application/json', accept: 'application/json, text/event-stream' }
    const answer = await handler.fetch(
      new Request(request.url, { method: 'POST', headers, body: await request.text() }),
    )
    // The handler may answer with plain JSON or with an event stream: the first choice takes a
    // whole line in braces, the second what follows "data: ". An empty answer, as to a
    // notification, matches neither, and nothing is told.
    const message = /^\{.*\}$|(?<=^data: ).+/m.exec(await answer.text())?.[0]
    if (message) tell('message', message)
    return new Response(null, { status: 202 })
  }
}

// True when Node was started with this file, and false when a test imports it, which must not take
// over the test's stdin and stdout.
if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  serveStdio(createTestServer, { legacy: process.env.ONLY_NEW_CLIENTS ? 'reject' : 'serve' })
}
