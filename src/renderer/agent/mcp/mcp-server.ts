/*
 * Keeps one connection with an MCP server and leads it from idle through starting, running and
 * stopping back to idle. A start creates the client and fetches its tools, and only when both have
 * worked do they become visible. A stop, a failed start and a crash all end in the same clean-up,
 * which drops client and tools before listeners hear the new status.
 */
import type { ToolSet } from 'ai'
import { getErrorMessage } from '../../../shared/errors/error-status'
import type { MCPServerConfig } from '../../../shared/settings/settings'
import { translate } from '../../locales/translate'
import { getLogger } from '../../platform/logging/logger'
import type { ConnectOptions, McpClient } from './create-client'

/**
 * An error comes only with idle, after a failed start or a server that ended by itself; stop()
 * clears it.
 */
export interface McpServerStatus {
  state: 'idle' | 'starting' | 'running' | 'stopping'
  /** Why it is idle although it was started. */
  error?: string
}

const logger = getLogger('mcp:client')

/** One connection with a server, and what the server offers. */
export class MCPServer {
  /** It ran, and ended without being asked to: another start may help. */
  hasEndedByItself = false
  private currentStatus: McpServerStatus = { state: 'idle' }
  private client: McpClient | undefined
  private tools: ToolSet = {}
  private starting: { abort: AbortController; done: Promise<void> } | undefined
  private readonly listeners = new Set<(status: McpServerStatus) => void>()

  constructor(public config: MCPServerConfig) {}

  get status(): McpServerStatus {
    return this.currentStatus
  }

  /**
   * Listeners hear changes, not the present status. A function that subscribes twice is called
   * once.
   */
  subscribe(listener: (status: McpServerStatus) => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  /** Does nothing unless idle. Never rejects: the status tells what went wrong. */
  async start({ interactive = true, signal, signIn }: ConnectOptions = {}): Promise<void> {
    // No await lies between this check and the change to starting, so two calls can't both
    // connect. The second returns at once, without waiting for the first.
    if (this.status.state !== 'idle') return
    const abort = new AbortController()
    // Either the caller's signal or stop() ends the start.
    const anyAbort = signal ? AbortSignal.any([signal, abort.signal]) : abort.signal
    const done = this.connect({ interactive, signal: anyAbort, signIn })
    this.starting = { abort, done }
    await done
    this.starting = undefined
  }

  /** Done when the server has ended, also one that was still starting. */
  async stop(): Promise<void> {
    this.starting?.abort.abort()
    await this.starting?.done
    // Read only after the wait: the start may have succeeded just before the abort, and then its
    // client must be closed.
    const { client } = this
    if (this.status.error) this.setStatus({ state: 'idle' })
    if (!client || this.status.state !== 'running') return
    // Set before closing, so that lose() doesn't take this end for a crash.
    this.setStatus({ state: 'stopping' })
    await closeClient(client)
    this.forget({ state: 'idle' })
  }

  getAvailableTools(): ToolSet {
    return this.status.state === 'running' ? this.tools : {}
  }

  /**
   * When asking fails, the caller gets the error and the tools known so far stay.
   */
  async refreshTools(): Promise<ToolSet> {
    if (!this.client || this.status.state !== 'running') throw new Error('MCP server is not running')
    this.tools = await this.client.tools()
    return this.tools
  }

  private async connect(options: ConnectOptions): Promise<void> {
    this.setStatus({ state: 'starting' })
    let client: McpClient | undefined
    try {
      const { createClient } = await import('./create-client')
      client = await createClient(this.config, options)
      const tools = await client.tools(options.signal)
      // An abort may come without making the calls above fail. From here to running nothing is
      // awaited, so none can slip in between.
      options.signal?.throwIfAborted()
      this.client = client
      this.tools = tools
      this.setStatus({ state: 'running' })
      logger.info(`"${this.config.name}" runs and offers ${Object.keys(tools).length} tools`)
      void client.ended.then(lastWords => this.lose(client, lastWords))
    } catch (error) {
      // Closed before the status turns idle, so whoever waits in stop() finds the connection
      // closed.
      if (client) await closeClient(client)
      if (options.signal?.aborted) return this.forget({ state: 'idle' })
      logger.error('mcp:client:start', error)
      this.forget({ state: 'idle', error: getErrorMessage(error) })
    }
  }

  /** A server that crashed or was killed: nobody should take it for running. */
  private lose(client: McpClient | undefined, lastWords: string): void {
    // The end of an earlier client must not touch the one that runs now.
    if (this.client !== client || this.status.state !== 'running') return
    this.hasEndedByItself = true
    const error = translate('The server has ended by itself.')
    this.forget({ state: 'idle', error: lastWords ? `${error}\n${lastWords}` : error })
  }

  private forget(status: McpServerStatus): void {
    this.client = undefined
    this.tools = {}
    this.setStatus(status)
  }

  private setStatus(status: McpServerStatus): void {
    this.currentStatus = status
    for (const listener of this.listeners) listener(status)
  }
}

/**
 * A failed close is only logged, so the callers still get to idle.
 */
async function closeClient(client: McpClient): Promise<void> {
  await client.close().catch(error => logger.error('mcp:client:close', error))
}
