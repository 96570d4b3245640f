import { execFileSync } from 'node:child_process'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mcpProgram } from '../../../../tests/services/mcp-server'
import type { MCPStdioTransportConfig } from '../../../shared/settings/settings'
import { openChannels } from '../../door/door'
import { createMcpService } from './mcp-service'

type Told = [event: string, payload: any]

/** A page that asks the service as the program's own does, and hears what it tells. */
function openPage() {
  const service = createMcpService()
  const handlers = new Map<string, (window: unknown, ...values: unknown[]) => unknown>()
  // The door registers its handlers in the map instead of with Electron, so `ask` can call them by
  // the name of their channel.
  openChannels({ handle: (name: string, run: any) => handlers.set(name, run) } as any, service.answers ?? {})
  const told: Told[] = []
  const gone = new AbortController()
  const window = {
    pageGone: gone.signal,
    // Events arrive on a channel that ends in their name, after the id of the server. Only that
    // last part is kept, as the ids are random.
    send: (event: string, payload: unknown) => told.push([event.split(':').at(-1) ?? '', payload]),
  }
  const ask = async (channel: string, ...values: unknown[]) =>
    handlers.get(`mcp:stdio-transport:${channel}`)?.(window, ...values)
  return {
    told,
    leave: () => gone.abort(),
    ask,
    stop: async () => service.stop?.(),
    async start(server: MCPStdioTransportConfig) {
      const id = await ask('create', server)
      await ask('start', id)
      return id
    },
  }
}

const script = (code: string, env = {}) => ({ type: 'stdio' as const, command: 'bash', args: ['-c', code], env })
/**
 * Looks through the command lines of all processes. The odd lengths of sleep, such as 4005.1,
 * serve as marks that nothing else is likely to have.
 */
const running = (word: string) => execFileSync('ps', ['-eo', 'args='], { encoding: 'utf8' }).includes(word)

let page: ReturnType<typeof openPage>
beforeEach(() => {
  page = openPage()
})
afterEach(() => page.stop())

test('a program answers, sees what the shell and the settings say, and ends when it is closed', async () => {
  vi.stubEnv('FROM_SHELL', 'shell')
  vi.stubEnv('FROM_BOTH', 'shell')
  const id = await page.start(
    script('read line; echo "no message"; echo "$line" | sed "s/SHELL/$FROM_SHELL $FROM_BOTH $KEY/"; cat', {
      FROM_BOTH: 'settings',
      KEY: 'ü',
    }),
  )
  await page.ask('send', id, { jsonrpc: '2.0', method: 'SHELL' })
  // The line that isn't JSON never shows up. FROM_BOTH reads "settings", so the settings win over
  // the shell, while FROM_SHELL still gets through. The final `cat` keeps the program alive until
  // it is closed.
  await expect.poll(() => page.told).toEqual([['onmessage', { jsonrpc: '2.0', method: 'shell settings ü' }]])
  await page.ask('close', id)
  expect(page.told.slice(1)).toEqual([['onclose', '']])
  // Closing has removed the id, so a second request finds nothing.
  await expect(page.ask('close', id)).rejects.toThrow(`Transport ${id} not found`)
})

test.each([
  ['tells why', script('echo "No API key" >&2; exit 1'), 'No API key\n'],
  [
    'speaks another encoding',
    script(String.raw`printf 'Cl\xe9 refus\xe9e par le syst\xe8me' >&2`),
    'Clé refusée par le système',
  ],
  ['is not there', { type: 'stdio' as const, command: 'no-such-server', args: [] }, 'spawn no-such-server ENOENT\n'],
])('the last words of a program that %s reach the page once', async (_, server, words) => {
  await page.start(server)
  await expect.poll(() => page.told).toHaveLength(1)
  expect(page.told).toEqual([['onclose', expect.stringContaining(words)]])
})

test('of a program that complains without end the last 64 KB are kept', async () => {
  await page.start(script('for i in {1..20000}; do echo "é $i"; done >&2'))
  await expect.poll(() => page.told).toHaveLength(1)
  const words = page.told[0]?.[1]
  // A line takes 9 bytes near the end: 2 for é, 1 for the blank, 5 digits and the line feed. Some
  // 7,280 of them fit into 65,536 bytes. The pattern wants a whole line at the start, so the cut
  // may not leave half of one.
  expect(words).toMatch(/^é \d+\n.*\né 20000\n$/s)
  expect(Buffer.byteLength(words)).toBeGreaterThan(64_000)
  expect(Buffer.byteLength(words)).toBeLessThanOrEqual(65_536)
})

/**
 * The shell ignores TERM, and its children inherit that. One sleep moves to a session of its own,
 * out of reach of a signal to the group, and the loop starts another whenever one ends.
 */
const stubborn = (word: string) => script(`trap '' TERM; setsid sleep ${word} & while true; do sleep ${word}; done`)

test('a program that ignores every request to end is gone soon after its page', async () => {
  await page.start(stubborn('4005.1'))
  await expect.poll(() => running('4005.1')).toBe(true)
  page.leave()
  // The shorter mark finds both sleeps, also the one in its own session.
  await expect.poll(() => running('4005.'), { timeout: 10_000 }).toBe(false)
})

test('quitting waits until no server runs, also for one that was about to start', async () => {
  await page.start(stubborn('4005.8'))
  const starting = page.start(stubborn('4005.9'))
  // The start may fail while `stop` is still awaited. Without a handler by then, Node would report
  // an unhandled rejection; the check at the end still sees the failure.
  starting.catch(() => {})
  await page.stop()
  expect(running('4005.')).toBe(false)
  await expect(starting).rejects.toThrow()
})

test('an answer of 12 MB arrives whole; a message without end closes the server', async () => {
  const id = await page.start(mcpProgram())
  const call = { name: 'letters', arguments: { count: 12_000_000 } }
  await page.ask('send', id, {
    jsonrpc: '2.0',
    id: 1,
    method: 'initialize',
    params: {
      protocolVersion: '2025-06-18',
      capabilities: {},
      clientInfo: { name: 'test', version: '1' },
    },
  })
  await page.ask('send', id, { jsonrpc: '2.0', id: 2, method: 'tools/call', params: call })
  await expect.poll(() => page.told.at(-1)?.[1]?.result?.content?.[0]?.text?.length).toBe(12_000_000)

  // An endless row of letters without a line feed, so no message is ever complete.
  await page.start(script('yes | tr -d "\\n"'))
  // The first two entries are the answers to `initialize` and to the call. The limit is 64 × 1024
  // × 1024 bytes, and the error comes before the close.
  await expect.poll(() => page.told.slice(2).map(([event]) => event)).toEqual(['onerror', 'onclose'])
  expect(page.told[2]?.[1]).toContain('The server sent a message of more than 67108864 bytes')
})
