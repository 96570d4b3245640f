/** Messages of the MCP servers that run as programs beside the main process: transport id, then the kind of event. */
export interface McpEvents {
  [event: `mcp:stdio-transport:${string}:${'onclose' | 'onerror' | 'onmessage'}`]: unknown[]
}
