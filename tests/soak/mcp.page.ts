// What the endurance test of the MCP servers puts into the program's page.
import { mcpController } from '../../src/renderer/agent/mcp/mcp-controller'

Object.assign(globalThis, { mcpController })
export type SoakPage = { mcpController: typeof mcpController }
