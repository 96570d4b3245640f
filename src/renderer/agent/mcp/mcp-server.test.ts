/*
 * Runs real programs through bash and checks how MCPServer connects to them, reports failures,
 * gives up a start and notices a crash. Each case builds its own server from a shell command,
 * often a wrapper that drops, delays or holds back lines of one test program. The cases run
 * concurrently and share one folder and one main process, which is stopped before the folder goes.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { joinMainProcess } from '../../../../tests/services/main-process'
import { mcpProgram } from '../../../../tests/services/mcp-server'
import type { McpServerStatus } from './mcp-server'

const stopMainProcess = joinMainProcess()
const folder = mkdtempSync(join(tmpdir(), 'parlane-test-'))
afterAll(async () => {
  await stopMainProcess() // and with it every server
  rmSync(folder, { recursive: true })
})
/**
 * Imported here because static imports are evaluated before any statement: the module would load
 * before joinMainProcess() has run.
 */
const { MCPServer } = await import('./mcp-server')
type Server = InstanceType<typeof MCPServer>

const { command, args } = mcpProgram()
const program = `"${command}" ${args.join(' ')}`
function createServer(code: string, env = {}, protocolMode?: 'auto') {
  const transport = { type: 'stdio' as const, command: 'bash', args: ['-c', code], env }
  return new MCPServer({ id: 'a', name: 'a', enabled: true, protocolMode, transport })
}

// In the second case grep swallows the question, so it gets no answer; without --line-buffered it
// would hold other lines back, too. In the third, bash reads the first line itself and exits at
// the question, so only a start that opens with another line reaches the program.
test.concurrent.each([
  ['knows both protocols', program, {}],
  [
    'is old and says nothing to a question that it does not know',
    `grep --line-buffered -v server/discover | ${program}`,
    {},
  ],
  [
    'is old and ends at a question that it does not know',
    `read -r line; [[ $line == *server/discover* ]] && exit 1; { echo "$line"; cat; } | ${program}`,
    {},
  ],
  [
    'is new, and slow at its first start, as it is downloaded, and at the next one too',
    `sleep 6; ${program}`,
    { ONLY_NEW_CLIENTS: 'yes' },
  ],
])('a program that %s is connected', async (_, code, env) => {
  const server = createServer(code, env, 'auto')
  await server.start()
  expect(server.status).toEqual({ state: 'running' })
  expect(Object.keys(server.getAvailableTools())).toContain('weather')
})

test.concurrent.each(['auto', undefined] as const)("a server that can't start says why (%s)", async mode => {
  const server = createServer('echo "Set API_KEY first" >&2; exit 1', {}, mode)
  await server.start()
  expect(server.status).toEqual({ state: 'idle', error: 'Set API_KEY first' })

  // A failed start leaves the server idle, so the same object can start again, with the config it
  // holds by then.
  server.config = { ...server.config, transport: { type: 'stdio', command: 'no-such-server', args: [] } }
  await server.start()
  expect(server.status.error).toContain('spawn no-such-server ENOENT')
})

const cancel = (_: Server, abort: AbortController) => abort.abort()
const stop = (server: Server) => server.stop()

// The first two programs never answer. The third passes replies on until the line with the tools,
// so the start is caught waiting for that list.
test.concurrent.each([
  ['cancelled', (wait: string) => wait, cancel],
  ['stopped', (wait: string) => wait, stop],
  [
    'stopped while the server keeps its tools to itself',
    (wait: string) =>
      `${program} | while read -r line; do [[ $line == *'"tools":['* ]] && { ${wait}; }; echo "$line"; done`,
    stop,
  ],
])('a start that is %s ends at once, with its program', async (how, toCode, end) => {
  // The length of the name gives each case its own sleep, 4006.9 for 'cancelled' and 4006.7 for
  // 'stopped', so the search through all processes can't hit a case that runs at the same time.
  const [mark, time] = [join(folder, how), `4006.${how.length}`]
  const server = createServer(toCode(`touch '${mark}'; sleep ${time}; true`), {}, 'auto')
  const abort = new AbortController()
  const started = server.start({ signal: abort.signal })
  await expect.poll(() => existsSync(mark)).toBe(true)
  const begun = performance.now()
  await end(server, abort)
  await started
  expect(performance.now() - begun).toBeLessThan(5000)
  expect(execFileSync('ps', ['-eo', 'args='], { encoding: 'utf8' })).not.toContain(time)
  expect(server.status).toEqual({ state: 'idle' })
})

test.concurrent('a server that ends by itself is not taken for running, and can be started again', async () => {
  const server = createServer(program)
  const seen: McpServerStatus[] = []
  server.subscribe(status => seen.push(status))
  await server.start()
  const { wait, crash } = server.getAvailableTools()
  const call = { toolCallId: '1', messages: [], context: undefined }
  // A missing tool would count as fulfilled here, and so fail the check below.
  const calls = [wait, crash].map(async tool => tool?.execute?.({}, call))
  expect((await Promise.allSettled(calls)).map(({ status }) => status)).toEqual(['rejected', 'rejected'])
  expect(server.getAvailableTools()).toEqual({})
  await server.start()
  const lost = { state: 'idle', error: 'The server has ended by itself.\nOut of memory' }
  expect(seen.map(status => (status.error ? status : status.state))).toEqual([
    'starting',
    'running',
    lost,
    'starting',
    'running',
  ])
})
