import type { Bridge } from '../../../bridge/bridge'
import type { MCPStdioTransportConfig } from '../../../shared/settings/settings'

/** MCP servers that run as programs, and the way back from the browser after people have signed in to others. */
export const mcpPlatform = (ipc: Bridge) => ({
  createMcpTransport: (server: MCPStdioTransportConfig) => ipc.invoke('mcp:stdio-transport:create', server),
  startMcpTransport: (transportId: string) => ipc.invoke('mcp:stdio-transport:start', transportId),
  sendToMcpTransport: (transportId: string, message: object) =>
    ipc.invoke('mcp:stdio-transport:send', transportId, message),
  closeMcpTransport: (transportId: string) => ipc.invoke('mcp:stdio-transport:close', transportId),
  onMcpTransportEvent: ipc.addMcpStdioTransportEventListener,
  waitForMcpCallback: (port: number, state: string) => ipc.invoke('oauth:mcp-wait-callback', port, state),
  stopWaitingForMcpCallback: (state: string) => ipc.invoke('oauth:mcp-stop-waiting', state),
})
