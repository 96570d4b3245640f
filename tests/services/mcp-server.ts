// An MCP server for tests: a program when it is started by itself, and a service on this machine with `startMcpService`.
import { once } from 'node:events'
import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { createMcpHandler, McpServer } from '@modelcontextprotocol/server'
import { serveStdio } from '@modelcontextprotocol/server/stdio'
import { z } from 'zod'

/** One black dot. */
const PICTURE = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGNgAAAAAgABSK+kcQAAAABJRU5ErkJggg=='

function createTestServer(): McpServer {
  const server = new McpServer({ name: 'test', version: '1.0.0' })
  const text = (value: string) => ({ content: [{ type: 'text' as const, text: value }] })
  server.registerTool(
    'weather',
    { description: 'Tells the weather of a town', inputSchema: z.object({ town: z.string() }) },
    ({ town }) => text(`It is raining in ${town}.`),
  )
  server.registerTool('variable', { inputSchema: z.object({ name: z.string() }) }, ({ name }) =>
    text(process.env[name] ?? 'not set'),
  )
  server.registerTool('letters', { inputSchema: z.object({ count: z.number() }) }, ({ count }) =>
    text('x'.repeat(count)),
  )
  server.registerTool('picture', { title: 'A picture' }, () => ({
    content: [{ type: 'image', data: PICTURE, mimeType: 'image/png' }],
  }))
  server.registerTool('fail', {}, () => {
    throw new Error('There is no weather today')
  })
  server.registerTool('wait', {}, () => new Promise(() => {}))
  server.registerTool('crash', {}, () => {
    console.error('Out of memory')
    process.exit(1)
  })
  return server
}

/** How the settings name this file as a program. */
export function mcpProgram(env: Record<string, string> = {}) {
  const args = ['--import', import.meta.resolve('tsx'), fileURLToPath(import.meta.url)]
  return { type: 'stdio' as const, command: process.execPath, args, env }
}

export interface McpService {
  url: string
  /** Of every request, the oldest first. */
  requests: { method: string; headers: IncomingHttpHeaders }[]
  close(): void
}

export async function startMcpService(): Promise<McpService> {
  const requests: McpService['requests'] = []
  const handler = createMcpHandler(createTestServer)
  const server = createServer(async (incoming, response) => {
    const { method = '', headers, url } = incoming
    requests.push({ method, headers })
    const body = method === 'POST' ? await buffer(incoming) : undefined
    const request = new Request(new URL(url ?? '/', 'http://localhost'), {
      method,
      headers: headers as HeadersInit,
      body,
    })
    const answer = await handler.fetch(request)
    response.writeHead(answer.status, Object.fromEntries(answer.headers))
    for await (const piece of answer.body ?? []) response.write(piece)
    response.end()
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`,
    requests,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  serveStdio(createTestServer, { legacy: process.env.ONLY_NEW_CLIENTS ? 'reject' : 'serve' })
}
