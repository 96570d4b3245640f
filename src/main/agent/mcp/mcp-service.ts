// The programs that serve tools to the page. What they say goes to the page that started them, and they end with it.
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { type MCPStdioTransportConfig, MCPStdioTransportConfigSchema } from '../../../shared/settings/settings'
import type { ShellWindow } from '../../desktop/shell/shell'
import { checked } from '../../door/door'
import type { Service } from '../../door/services'
import { getLogger } from '../../logging/logger'
import { StdioTransport } from './stdio-transport'

const logger = getLogger('mcp:stdio-transport')

/**
 * The page creates a server first and gets an id, which the other channels ask for. Creating only
 * registers the transport; its program is run by `start`.
 */
export function createMcpService(): Service {
  const transports = new McpTransports()
  const id = z.string()
  return {
    name: 'MCP servers',
    answers: {
      'mcp:stdio-transport:create': checked(MCPStdioTransportConfigSchema, (window, server) =>
        transports.create(window, server),
      ),
      'mcp:stdio-transport:start': checked(id, (_, transportId) => transports.getTransport(transportId).start()),
      'mcp:stdio-transport:send': checked(id, z.looseObject({}), (_, transportId, message) =>
        transports.getTransport(transportId).send(message),
      ),
      'mcp:stdio-transport:close': checked(id, (_, transportId) => transports.close(transportId)),
    },
    stop: () => transports.closeAllTransports(),
  }
}

class McpTransports {
  private readonly transports = new Map<string, StdioTransport>()

  create(window: ShellWindow, server: MCPStdioTransportConfig): string {
    // The signal keeps one and the same function only once, however many servers a page creates.
    // It is an arrow function in a field, so `this` holds when the signal calls it.
    window.pageGone.addEventListener('abort', this.closeAllTransports)
    const id = randomUUID()
    // A server that has closed leaves the map before the page hears of it, so a page that reacts
    // at once no longer finds the id. The id in the channel keeps the servers apart.
    const transport = new StdioTransport(server, (event, ...payload) => {
      if (event === 'onclose') {
        this.transports.delete(id)
        logger.info('onclose', id)
      }
      window.send(`mcp:stdio-transport:${id}:${event}`, ...payload)
    })
    this.transports.set(id, transport)
    logger.info('create stdio transport', id)
    return id
  }

  getTransport(id: string): StdioTransport {
    const transport = this.transports.get(id)
    if (!transport) throw new Error(`Transport ${id} not found`)
    return transport
  }

  async close(id: string): Promise<void> {
    // The entry stays until the program has ended, so closing all of them meanwhile still waits
    // for this one. `onclose` may have removed it already, and deleting twice does no harm.
    await this.getTransport(id).close()
    this.transports.delete(id)
  }

  /** Done when none of them runs any more. */
  readonly closeAllTransports = async (): Promise<void> => {
    // The ids are copied first, since entries vanish while the servers close side by side.
    await Promise.all([...this.transports.keys()].map(id => this.close(id)))
  }
}
