import { useEffect, useRef, useState } from 'react'
import { getErrorMessage } from '../../../../shared/errors/error-status'
import type { MCPServerConfig } from '../../../../shared/settings/settings'
import { mcpController } from '../../../agent/mcp/mcp-controller'
import { getOrigin } from '../../../agent/mcp/own-servers'
import { useMCPServerStatus } from '../../../agent/mcp/server-hooks'
import { TriedSignIn } from '../../../agent/mcp/sign-in-places'
import { translate } from '../../../locales/translate'
import { trackEvent } from '../../../platform/analytics/track-event'

/** The first start may download the server, and people may have to sign in. */
const TIME_TO_CONNECT = 300_000

export interface TestResult {
  /** What was asked, which people may have changed since. */
  server: MCPServerConfig
  toolNames: readonly string[]
  error?: string
  /** People have asked for it and wait. */
  isAnswer?: boolean
}

/** Tries out the server that a dialog shows, and follows the one that runs under its id. */
export function useConnection(shown: MCPServerConfig, isStored: boolean) {
  const status = useMCPServerStatus(shown.id)
  const [result, setResult] = useState<TestResult>()
  const [isTesting, setTesting] = useState(false)
  const [isRefreshing, setRefreshing] = useState(false)
  const [signIn, setSignIn] = useState<TriedSignIn>()
  const test = useRef<AbortController>(undefined)
  useEffect(() => () => test.current?.abort(), [])

  useEffect(() => setResult(before => (status && describeServer(shown)) ?? before), [status, shown])

  /** A sign-in that is stored belongs to the stored address: no other one may see or replace it. */
  const chooseSignIn = (server: MCPServerConfig) => {
    const origin = getOrigin(server)
    if (origin === undefined || (isStored && origin === getOrigin(shown))) return undefined
    const chosen = signIn?.origin === origin ? signIn : new TriedSignIn(origin)
    setSignIn(chosen)
    return chosen
  }
  const connect = async (server: MCPServerConfig) => {
    const current = new AbortController()
    test.current = current
    setResult(undefined)
    setTesting(true)
    trackEvent('test_mcp_server_connection', server.transport.type)
    const found = await testServer(server, current.signal, chooseSignIn(server))
    if (current.signal.aborted) return
    setResult(found)
    setTesting(false)
  }
  const cancel = () => {
    test.current?.abort()
    setTesting(false)
    setResult(describeServer(shown))
  }
  /** Asks the server that runs, or else tries out the one that is shown. */
  const refresh = async (server: MCPServerConfig) => {
    const running = mcpController.getServer(shown.id)
    if (running?.status.state !== 'running') return connect(server)
    setRefreshing(true)
    setResult(await listTools(running.config, () => running.refreshTools()))
    setRefreshing(false)
  }
  return { result, isTesting, isRefreshing, signIn, connect, cancel, refresh }
}

/** What is known of the one that runs or last ran under this id. */
function describeServer(shown: MCPServerConfig): TestResult | undefined {
  const server = mcpController.getServer(shown.id)
  if (server?.status.state === 'running') {
    return { server: server.config, toolNames: Object.keys(server.getAvailableTools()) }
  }
  const error = server?.status.error
  return error === undefined ? undefined : { server: shown, toolNames: [], error }
}

async function testServer(server: MCPServerConfig, cancelled: AbortSignal, signIn?: TriedSignIn): Promise<TestResult> {
  const limit = AbortSignal.timeout(TIME_TO_CONNECT)
  const signal = AbortSignal.any([cancelled, limit])
  const found = await listTools(server, () => mcpController.tryServer(server, { signal, signIn }))
  return limit.aborted ? { ...found, error: translate('The server did not answer within 5 minutes.') } : found
}

async function listTools(server: MCPServerConfig, ask: () => Promise<object>): Promise<TestResult> {
  try {
    return { server, toolNames: Object.keys(await ask()), isAnswer: true }
  } catch (error) {
    return { server, toolNames: [], error: getErrorMessage(error), isAnswer: true }
  }
}
