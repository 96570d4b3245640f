import { setImmediate as nextTurn } from 'node:timers/promises'
import { z } from 'zod'
import type { OAuthCallback } from '../../shared/channels/oauth-channels'
import { checked } from '../door/door'
import type { Service, ServiceParts } from '../door/services'
import { log } from '../logging/logger'
import { createCallbackServer } from './callback-server'
import { createProviderSignIns } from './provider-sign-ins'

export function createOAuthService({ shell }: { shell: Pick<ServiceParts['shell'], 'open'> }): Service {
  const providers = createProviderSignIns(url => shell.open(url))
  // All servers share one port, so whoever signs in last gets it.
  let latest: { state: string; abort: AbortController } | null = null

  async function waitForMcpCallback(port: number, state: string): Promise<OAuthCallback> {
    endWaiting()
    const abort = new AbortController()
    latest = { state, abort }
    await nextTurn() // the port is free then
    log.info(`[OAuth] Waiting for MCP authorization callback on port ${port}`)
    return createCallbackServer(port, state, abort.signal).result
  }

  const endWaiting = () => latest?.abort.abort()
  return {
    name: 'OAuth',
    answers: {
      ...providers.answers,
      'oauth:mcp-wait-callback': checked(
        z.int().min(1024).max(65_535),
        z.string().min(1),
        ({ pageGone }, port, state) => {
          pageGone.addEventListener('abort', endWaiting)
          return waitForMcpCallback(port, state)
        },
      ),
      'oauth:mcp-stop-waiting': checked(z.string(), (_, state) => {
        if (latest?.state === state) endWaiting()
      }),
    },
    stop() {
      endWaiting()
      providers.stop()
    },
  }
}
