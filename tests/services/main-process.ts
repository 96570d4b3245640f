// The main process's services without a window, joined with page code that runs in the same test.
import { EventEmitter } from 'node:events'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { createBridge } from '../../src/bridge/bridge'
import type { Connection } from '../../src/bridge/connection'
import { createMcpService } from '../../src/main/agent/mcp/mcp-service'
import { type Answers, openChannels } from '../../src/main/door/door'
import { createDirectRequestService } from '../../src/main/network/direct-requests'
import { createOAuthService } from '../../src/main/oauth/oauth-service'

/** Call it before the page's modules load. Gives the way to stop the services. */
export function joinMainProcess(others: Answers = {}): () => Promise<void> {
  const services = [
    createMcpService(),
    createDirectRequestService(),
    createOAuthService({ shell: { open: async () => {} } }),
  ]
  const handlers = new Map<string, (window: unknown, ...values: unknown[]) => unknown>([['appLog', () => {}]])
  const shell = { handle: (name: string, run: any) => handlers.set(name, run) }
  for (const answers of [...services.map(service => service.answers ?? {}), others]) openChannels(shell as any, answers)

  const page = new EventEmitter()
  const window = Object.assign(new EventEmitter(), {
    pageGone: new AbortController().signal,
    // Later and as a copy, as over the bridge.
    send: (event: string, ...payload: unknown[]) => {
      const copy = structuredClone(payload)
      setImmediate(() => page.emit(event, ...copy))
    },
  })
  const invoke = async (channel: string, ...values: unknown[]) => {
    const run = handlers.get(channel)
    if (!run) throw new Error(`Nobody answers ${channel}`)
    const answer = await run(window, ...structuredClone(values))
    await nextTurn() // events that were sent before arrive before
    return answer
  }
  const on = (event: string, run: (...payload: any[]) => void) => {
    page.on(event, run)
    return () => page.off(event, run)
  }
  globalThis.parlaneBridge = createBridge({ invoke, on } as Connection)
  return async () => {
    await Promise.all(services.map(service => service.stop?.()))
  }
}
