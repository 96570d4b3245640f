import type { ToolSet } from 'ai'
import { isEqual } from 'es-toolkit'
import { getErrorMessage } from '../../../shared/errors/error-status'
import type { MCPServerConfig } from '../../../shared/settings/settings'
import { settledWithin } from '../../engine/replies/run/waiting'
import type { ConnectOptions } from './create-client'
import { MCPServer, type McpServerStatus } from './mcp-server'
import { normalizeToolName, withEnding } from './tool-name'

type StatusListener = (status: McpServerStatus) => void

/** How long the next message waits for a server that is just starting, in milliseconds. A first start may take minutes. */
const TIME_WORTH_WAITING = 10_000

/** What belongs to one id of the settings, however often its server is started. */
interface Place {
  server?: MCPServer
  /** When all that ran here before have ended. Some hold a file or a port that the next one needs. */
  ended: Promise<unknown>
  listeners: Set<StatusListener>
}

/** Starts and stops the servers of the settings, and knows their tools. */
class McpController {
  /** In the order of the settings, which a new start doesn't change: nor may the order of the tools in a request. */
  private readonly places = new Map<string, Place>()
  /** Starts that are under way, for as long as messages wait for them. */
  private readonly awaited = new Set<Promise<unknown>>()

  /** At the program's start nobody waits for a sign-in, so none begins. */
  async bootstrap(configs: readonly MCPServerConfig[]): Promise<void> {
    for (const { id } of configs) this.getPlace(id)
    await Promise.all(configs.map(config => this.startServer(config, { interactive: false })))
  }

  /** In the place of the one that ran under this id. */
  async startServer(config: MCPServerConfig, options?: ConnectOptions): Promise<void> {
    if (!config.enabled) return
    const started = this.start(config, options)
    this.letMessagesWait(started)
    await started
  }

  letMessagesWait(start: Promise<unknown>): void {
    const awaited = settledWithin(TIME_WORTH_WAITING, start)
    this.awaited.add(awaited)
    void awaited.then(() => this.awaited.delete(awaited))
  }

  /**
   * So that what people have just added or switched on, or begun the program with, is there in their next message, and
   * so is a server that has crashed since the last one.
   */
  async waitForNewServers(): Promise<void> {
    for (const { server } of this.places.values())
      if (server?.hasEndedByItself) void this.startServer(server.config, { interactive: false })
    await Promise.all(this.awaited)
  }

  private async start(config: MCPServerConfig, options?: ConnectOptions): Promise<void> {
    const place = this.getPlace(config.id)
    const server = new MCPServer(config)
    server.subscribe(status => {
      // The end of one that has been replaced is no news.
      if (place.server && place.server !== server) return
      for (const listener of place.listeners) listener(status)
    })
    await replaceServer(place, server)
    if (place.server === server) await server.start(options)
  }

  /** Its tools are gone at once; done when the server has ended. */
  async stopServer(id: string): Promise<void> {
    await replaceServer(this.getPlace(id), undefined)
  }

  /** After an edit: only another way to reach the server needs a new start, and so does one that had failed. */
  async updateServer(config: MCPServerConfig): Promise<void> {
    const server = this.getServer(config.id)
    if (!config.enabled) return this.stopServer(config.id)
    const isSameServer =
      server?.config.protocolMode === config.protocolMode && isEqual(server?.config.transport, config.transport)
    if (server && isSameServer && server.status.state !== 'idle') server.config = config
    else await this.startServer(config)
  }

  /** Connects beside what runs under this id, just to hear which tools there are. The next start waits for its end. */
  tryServer(config: MCPServerConfig, options: ConnectOptions): Promise<ToolSet> {
    const place = this.getPlace(config.id)
    const tools = place.ended.then(() => readToolsOnce(new MCPServer(config), options))
    place.ended = tools.catch(() => {}) // whoever tries it is told
    return tools
  }

  getServer(id: string): MCPServer | undefined {
    return this.places.get(id)?.server
  }

  /** Also hears of servers that start later under this id. */
  subscribeToServerStatus(id: string, listener: StatusListener): () => void {
    const { listeners, server } = this.getPlace(id)
    listeners.add(listener)
    if (server) listener(server.status)
    return () => void listeners.delete(listener)
  }

  /** Under the names that models see. No server takes the name of an earlier one's tool, and with it what is sent there. */
  getAvailableTools(): ToolSet {
    const tools: ToolSet = {}
    for (const [id, { server }] of this.places) {
      for (const [ownName, tool] of Object.entries(server?.getAvailableTools() ?? {})) {
        const name = normalizeToolName(server?.config.name ?? '', ownName)
        tools[Object.hasOwn(tools, name) ? withEnding(name, id) : name] = {
          ...tool,
          execute: tellFailure(tool.execute),
        }
      }
    }
    return tools
  }

  /** Their ids. */
  listServersWithTools(): string[] {
    const hasTools = ({ server }: Place) => Object.keys(server?.getAvailableTools() ?? {}).length > 0
    return [...this.places].flatMap(([id, place]) => (hasTools(place) ? [id] : []))
  }

  private getPlace(id: string): Place {
    const known = this.places.get(id)
    if (known) return known
    const place = { ended: Promise.resolve(), listeners: new Set<StatusListener>() }
    this.places.set(id, place)
    return place
  }
}

export const mcpController = new McpController()

async function readToolsOnce(server: MCPServer, options: ConnectOptions): Promise<ToolSet> {
  options.signal?.throwIfAborted()
  await server.start(options)
  const { status } = server
  const tools = server.getAvailableTools()
  await server.stop()
  options.signal?.throwIfAborted()
  if (status.state !== 'running') throw new Error(status.error ?? `Failed to start server: ${status.state}`)
  return tools
}

async function replaceServer(place: Place, server: MCPServer | undefined): Promise<void> {
  const stopped = place.server?.stop()
  place.server = server
  place.ended = Promise.all([place.ended, stopped])
  await place.ended
}

type Execute = NonNullable<ToolSet[string]['execute']>

/** A model can go on without a tool that failed; the reply would end with it. */
const tellFailure = (execute: Execute | undefined): Execute | undefined =>
  execute &&
  (async (input, options) => {
    try {
      return await execute(input, options)
    } catch (error) {
      return { isError: true, content: [{ type: 'text', text: getErrorMessage(error) }] }
    }
  })
