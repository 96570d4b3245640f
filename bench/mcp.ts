// Small calls to an MCP server that runs as a program: from the page, over the bridge and the main process, against the
// library alone with the same program.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Client } from '@modelcontextprotocol/client'
import { StdioClientTransport } from '@modelcontextprotocol/client/stdio'
import { createMcpService } from '../src/main/agent/mcp/mcp-service'
import { createShell } from '../src/main/desktop/shell/create-shell'
import { openChannels } from '../src/main/door/door'
import type { MCPServerConfig } from '../src/shared/settings/settings'
import { mcpProgram } from '../tests/services/mcp-server'
import { buildPage } from './build-page'
import type { Ratio } from './ratio'

/**
 * Compares 1,000 tool calls made by a page, through the bridge and the main process, with the same
 * calls made here by the library alone. The page leads: it asks for a bare measurement, makes its
 * own calls, and reports both times, round after round. Three ordinary channels of the shell are
 * given handlers that carry this exchange, and they are set before the window opens. The reports
 * are then grouped by way of calling, and each group becomes a ratio of medians.
 */
interface Result {
  way: string
  bare: number
  ours: number
}

export default async function bench(): Promise<Ratio[]> {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-bench-'))
  const rendererDir = await buildPage('bench/mcp.page.ts', join(folder, 'page'))
  const shell = await createShell({ userData: join(folder, 'data'), rendererDir, problem: console.error })
  const service = createMcpService()
  openChannels(shell, service.answers ?? {})

  const client = new Client({ name: 'bench', version: '1.0.0' })
  // Connected before the window opens, so starting this server program is in no measured time.
  await client.connect(new StdioClientTransport(mcpProgram()))
  await client.listTools()
  const call = () => client.callTool({ name: 'weather', arguments: { town: 'Oslo' } })
  const measure = async (way: unknown) => {
    const start = performance.now()
    if (way === 'at once') await Promise.all(Array.from({ length: 1000 }, call))
    else for (let count = 0; count < 1000; count++) await call()
    return performance.now() - start
  }

  const server: MCPServerConfig = { id: 'a', name: 'a', enabled: true, protocolMode: 'legacy', transport: mcpProgram() }
  const results: Result[] = []
  // One channel does two jobs: the key `server` yields the configuration, and any other key names
  // a way of calling, for which the answer is the time of the bare run. The page awaits that
  // answer before its own calls, so the two sides do not compete.
  shell.handle('getStoreValue', (_, key) => (key === 'server' ? server : measure(key)))
  shell.handle('appLog', (_, json) => void results.push(JSON.parse(json)))
  // The page invokes `relaunch` as its last step, so here it means that all reports are in.
  const done = new Promise<void>(resolve => shell.handle('relaunch', () => resolve()))
  await shell.openWindow({ minWidth: 0, minHeight: 0, place: () => ({ mode: 'normal' }) })
  await done
  // The folder holds the shell's data and the built page, so it is removed after the shell has
  // quit.
  await Promise.all([client.close(), service.stop?.(), shell.quit()])
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  // A set keeps the order of first appearance, so the ratios follow the order in which the page
  // ran the ways.
  return [...new Set(results.map(({ way }) => way))].map(way =>
    toRatio(
      way,
      results.filter(result => result.way === way),
    ),
  )
}

function toRatio(way: string, results: Result[]): Ratio {
  const [ours, bare] = [median(results.map(result => result.ours)), median(results.map(result => result.bare))]
  const detail = `${ours.toFixed(0)} ms, library alone ${bare.toFixed(0)} ms`
  // One after the other, each call waits for the browser to pass a message in and out, which nothing here can shorten.
  const limit = way === 'at once' ? 2 : undefined
  return { name: `1,000 small calls ${way}`, ratio: ours / bare, limit, detail }
}

/**
 * For the seven rounds of a way this is the fourth smallest time, so a single slow round does not
 * move it far.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0
