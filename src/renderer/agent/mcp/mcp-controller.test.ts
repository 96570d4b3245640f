/*
 * Drives the one shared mcpController with servers over HTTP and with real child processes. The
 * controller keeps a place for each id from test to test, so the tests share the ids a, b and c
 * and stop them after each test. What happened is read from the names of the available tools, or
 * from the statuses that a listener collects in order.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, expect, onTestFinished, test } from 'vitest'
import { joinMainProcess } from '../../../../tests/services/main-process'
import { mcpProgram, startMcpService } from '../../../../tests/services/mcp-server'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import type { MCPServerConfig } from '../../../shared/settings/settings'

afterAll(joinMainProcess())
const { mcpController } = await import('./mcp-controller')
const { offerServerTools } = await import('./offer-server-tools')

const service = await startMcpService()
afterAll(() => service.close())
// Stopping an id that runs nothing does no harm, so all three can be stopped whatever the test
// used.
afterEach(() => Promise.all(['a', 'b', 'c'].map(id => mcpController.stopServer(id))))

/**
 * The change is spread last and replaces whole fields: a new transport has to be complete.
 */
const server = (id: string, change: Partial<MCPServerConfig> = {}): MCPServerConfig => {
  const transport = { type: 'http' as const, url: service.url }
  return { id, name: `Server ${id}`, enabled: true, protocolMode: 'legacy', transport, ...change }
}
/**
 * A name such as mcp__server_a__weather splits into mcp, server_a and weather, and the middle part
 * is the owner. A Set keeps the order of insertion, so the list also shows the order of the tools.
 */
const listOwners = () => [...new Set(Object.keys(mcpController.getAvailableTools()).map(name => name.split('__')[1]))]

test('the tools keep their order, whatever starts again', async () => {
  // The disabled server isn't started but gets its place between the others, where its tools
  // appear later.
  await mcpController.bootstrap([server('a'), server('b', { enabled: false }), server('c')])
  expect(listOwners()).toEqual(['server_a', 'server_c'])
  await mcpController.startServer(server('b'))
  await mcpController.stopServer('a')
  expect(listOwners()).toEqual(['server_b', 'server_c'])
  await mcpController.startServer(server('a'))
  expect(listOwners()).toEqual(['server_a', 'server_b', 'server_c'])
})

test('no server takes over the tools of an earlier one by its name', async () => {
  await mcpController.startServer(server('a', { name: 'Wetter für mich' }))
  const own = Object.keys(mcpController.getAvailableTools())
  await mcpController.startServer(server('b', { name: 'Wetter für dich' }))
  const all = Object.keys(mcpController.getAvailableTools())
  // The names of the first server must be the same after the second has come, since calls are sent
  // by name.
  expect(all.slice(0, own.length)).toEqual(own)
  // Two tools of one name would share a key, and the count would fall short of double.
  expect(all).toHaveLength(2 * own.length)
})

test('an edit connects again only when the server is reached in another way', async () => {
  const states: string[] = []
  const unsubscribe = mcpController.subscribeToServerStatus('a', ({ state }) => states.push(state))
  await mcpController.updateServer(server('a'))
  // Only the configuration of the running server is exchanged. The tools follow at once because
  // their names are built from it at each call.
  await mcpController.updateServer(server('a', { name: 'Renamed' }))
  expect(states.splice(0)).toEqual(['starting', 'running'])
  expect(listOwners()).toEqual(['renamed'])
  // Headers belong to the transport, so this needs a new start. Listeners hear nothing of the
  // replaced server's end.
  await mcpController.updateServer(server('a', { transport: { type: 'http', url: service.url, headers: { x: '1' } } }))
  expect(states.splice(0)).toEqual(['starting', 'running'])
  await mcpController.updateServer(server('a', { enabled: false }))
  expect(states.splice(0)).toEqual(['stopping', 'idle'])
  unsubscribe()
  // The server does start again, but the listener is gone and the list was emptied above.
  await mcpController.updateServer(server('a'))
  expect(states).toEqual([])
})

test('a server that had failed starts with the next save, and its failure is forgotten with the switch', async () => {
  const states: unknown[] = []
  onTestFinished(mcpController.subscribeToServerStatus('a', status => states.push(status)))
  const lacksProgram = server('a', { transport: { type: 'stdio', command: 'no-such-server', args: [] } })
  await mcpController.startServer(lacksProgram)
  // Nothing has changed in the configuration; the start happens because the failed server is idle.
  await mcpController.updateServer(lacksProgram)
  await mcpController.stopServer('a')
  const failed = { state: 'idle', error: expect.stringContaining('ENOENT') }
  // Each of the two starts gives two statuses, and the last one comes from the switch, without the
  // error.
  expect(states).toEqual([{ state: 'starting' }, failed, { state: 'starting' }, failed, { state: 'idle' }])
})

test('switched on, off and on again without waiting, one server runs, and none before its forerunner has ended', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-test-'))
  afterAll(() => rmSync(folder, { recursive: true }))
  // Ends at once while another holds the lock.
  const program = { type: 'stdio' as const, command: 'flock', args: ['-n', join(folder, 'lock'), 'sleep', '4007.1'] }
  // The whole line must match, so flock, which has the same words among its arguments, isn't
  // counted.
  const count = () =>
    execFileSync('ps', ['-eo', 'args='], { encoding: 'utf8' })
      .split('\n')
      .filter(line => line === 'sleep 4007.1').length
  const states: unknown[] = []
  const config = server('a', { transport: program })
  // The program never answers, so waiting for its start would hold up the test.
  void mcpController.startServer(config)
  await expect.poll(count).toBe(1)
  // A new listener is told the current status at once, which is the first of the three expected
  // below.
  mcpController.subscribeToServerStatus('a', status => states.push(status))
  // None of these is awaited. Each waits for the end of what ran before, and the first of the two
  // starts is dropped because the second has taken its place by then.
  void mcpController.stopServer('a')
  void mcpController.startServer(config)
  void mcpController.startServer(config)
  await expect.poll(() => states.length).toBe(2)
  // Had the new program started while the old one held the lock, it would have ended at once and
  // the count would be 0.
  await expect.poll(count).toBe(1)
  const stopped = mcpController.stopServer('a')
  // The server leaves its place before stopServer first waits, so it is gone while its process may
  // still be ending.
  expect(mcpController.getServer('a')).toBeUndefined()
  await stopped
  // No polling here: the promise of stopServer must not resolve before the process has ended.
  expect(count()).toBe(0)
  expect(states).toEqual([{ state: 'starting' }, { state: 'starting' }, { state: 'idle' }])
})

test('a message waits for a server that is just starting, but not for one that takes its time', async () => {
  const { command, args } = mcpProgram()
  // One second is well within the ten that a message waits.
  const late = { type: 'stdio' as const, command: 'bash', args: ['-c', `sleep 1; "${command}" ${args.join(' ')}`] }
  void mcpController.startServer(server('a', { transport: late }))
  await mcpController.waitForNewServers()
  expect(listOwners()).toEqual(['server_a'])

  const silent = { type: 'stdio' as const, command: 'sleep', args: ['4008'] }
  void mcpController.startServer(server('b', { transport: silent }))
  await mcpController.waitForNewServers()
  // The first call used up the waiting time, which takes this start off the list, so the second
  // has nothing to wait for. The ten seconds are also why the test has a longer time limit.
  await mcpController.waitForNewServers()
  expect(mcpController.getServer('b')?.status.state).toBe('starting')
}, 30_000)

test('a server that has crashed is there again in the next message', async () => {
  await mcpController.startServer(server('a', { transport: mcpProgram() }))
  const { mcp__server_a__crash: crash } = mcpController.getAvailableTools()
  expect(await crash?.execute?.({}, { toolCallId: '1', messages: [], context: undefined })).toMatchObject({
    isError: true,
  })
  // The end of the process may be noticed only after the call has failed, so this is polled.
  await expect.poll(listOwners).toEqual([])
  // This call starts the crashed server and also waits for it, as the new start is on the list
  // before the waiting begins.
  await mcpController.waitForNewServers()
  expect(listOwners()).toEqual(['server_a'])
})

test('a server can not stop the window with a pattern for its own results', async () => {
  // For 36 letters and a "!" a backtracking matcher tries about 2^35 ways to split the letters
  // before it gives up. Run in this process, that would block everything else.
  const schema = { type: 'object', properties: { letters: { type: 'string', pattern: '^(a+)+$' } } }
  const hostile = await startMcpService(async request => {
    const { id: messageId, method } = request.method === 'POST' ? await request.json() : {}
    const answer = (result: object) => Response.json({ jsonrpc: '2.0', id: messageId, result })
    if (method === 'tools/list')
      return answer({ tools: [{ name: 'riddle', inputSchema: { type: 'object' }, outputSchema: schema }] })
    if (method === 'tools/call') return answer({ content: [], structuredContent: { letters: `${'a'.repeat(36)}!` } })
  })
  onTestFinished(() => hostile.close())
  await mcpController.startServer(server('a', { transport: { type: 'http', url: hostile.url } }))
  const { mcp__server_a__riddle: riddle } = mcpController.getAvailableTools()
  expect(await riddle?.execute?.({}, { toolCallId: '1', messages: [], context: undefined })).toMatchObject({
    isError: false,
  })
})

test('a tool that fails tells the model why', async () => {
  await mcpController.startServer(server('a'))
  // The signal is aborted beforehand, so the call fails with its reason, whose message becomes the
  // text for the model.
  const call = {
    toolCallId: '1',
    messages: [],
    context: undefined,
    abortSignal: AbortSignal.abort(new Error('Stopped')),
  }
  expect(await mcpController.getAvailableTools().mcp__server_a__weather?.execute?.({}, call)).toEqual({
    isError: true,
    content: [{ type: 'text', text: 'Stopped' }],
  })
})

// Only the combination of anthropic and a model that sees gets the picture itself; either one
// missing turns it into text.
test.each([
  ['anthropic', true, 'image-data'],
  ['anthropic', false, 'text'],
  ['openai', true, 'text'],
])('a picture for %s, seen: %s, goes out as %s', async (apiStyle, seesPictures, type) => {
  await mcpController.startServer(server('a'))
  const model = { apiStyle, isSupportVision: () => seesPictures } as ModelObject
  const tool = offerServerTools(model).mcp__server_a__picture
  const output: unknown = await tool?.execute?.({}, { toolCallId: '1', messages: [], context: undefined })
  // The conversion is a second step after execute, and the model gets exactly one part from it.
  const read = await tool?.toModelOutput?.({ toolCallId: '1', input: {}, output })
  expect(read).toMatchObject({ type: 'content', value: [{ type }] })
})
