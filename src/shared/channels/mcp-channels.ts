import type { z } from 'zod'
import type { MCPStdioTransportConfigSchema } from '../settings/settings'
import { channel } from './channel'

/** MCP servers that run as programs beside the main process, and the sign-in of those on the web. */
export const mcpChannels = {
  /** Answers the id of a new transport, whose program `start` starts. */
  'mcp:stdio-transport:create': channel<(server: z.input<typeof MCPStdioTransportConfigSchema>) => string>(),
  'mcp:stdio-transport:start': channel<(transportId: string) => void>(),
  'mcp:stdio-transport:send': channel<(transportId: string, message: object) => void>(),
  /** Answers when the program has ended, and all that it had started. */
  'mcp:stdio-transport:close': channel<(transportId: string) => void>(),
}

/** What a transport tells the page that made it. */
export interface McpTransportEvents {
  /** One message, or several that came together. */
  onmessage: unknown[]
  onerror: [message: string]
  /** Once. With all that the program wrote to its error output, or the end of it. */
  onclose: [errorText: string]
}

export interface McpEvents {
  [event: `mcp:stdio-transport:${string}:${keyof McpTransportEvents}`]: McpTransportEvents[keyof McpTransportEvents]
}
