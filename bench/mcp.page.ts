// The page of the benchmark of MCP servers. It measures by itself, as a debugger that listens would slow every message.
import '../src/bridge/index'
import type { MCPServerConfig } from '../src/shared/settings/settings'

const ROUNDS = 7

const { invoke } = globalThis.parlaneBridge ?? {}
if (!invoke) throw new Error('There is no bridge')
const { createClient } = await import('../src/renderer/agent/mcp/create-client')
const client = await createClient((await invoke('getStoreValue', 'server')) as MCPServerConfig)
const { weather } = await client.tools()

const call = () => weather?.execute?.({ town: 'Oslo' }, { toolCallId: '', messages: [], context: undefined })
const ways = {
  'at once': (calls: number) => Promise.all(Array.from({ length: calls }, call)),
  'one after the other': async (calls: number) => {
    for (let count = 0; count < calls; count++) await call()
  },
}
for (const [way, run] of Object.entries(ways)) {
  for (let round = 0; round < ROUNDS; round++) {
    const bare = await invoke('getStoreValue', way) // the main process measures the library alone
    const start = performance.now()
    await run(1000)
    await invoke('appLog', JSON.stringify({ way, bare, ours: performance.now() - start }))
  }
}
await client.close()
await invoke('relaunch')
