// MCP servers that the hosted service runs: people only switch them on or off.
import { addresses } from '../../../shared/addresses'
import type { MCPServerConfig, Settings } from '../../../shared/settings/settings'
import type { PlainTextKey } from '../../locales/text-keys'
import { rendererApplication } from '../../platform/application'

interface BuiltinMcpServer {
  /** Also its path at the gateway. */
  id: string
  name: string
  description: PlainTextKey
}

export const BUILTIN_MCP_SERVERS: readonly BuiltinMcpServer[] = [
  {
    id: 'fetch',
    name: 'Fetch',
    description:
      'This server enables LLMs to retrieve and process content from web pages, converting HTML to markdown for easier consumption.',
  },
  {
    id: 'edgeone-pages',
    name: 'EdgeOne Pages',
    description: 'Deploy HTML content to EdgeOne Pages and obtaining an accessible public URL.',
  },
  { id: 'arxiv', name: 'arXiv', description: 'MCP server for accessing arXiv papers' },
  {
    id: 'context7',
    name: 'Context7',
    description: 'Retrieves up-to-date documentation and code examples for any library.',
  },
]

export const findBuiltinServer = (id: string) => BUILTIN_MCP_SERVERS.find(server => server.id === id)

/** How it is reached; undefined for an id that names none. Without a credential the gateway refuses, and says so. */
export function getBuiltinServerConfig(
  id: string,
  credential = rendererApplication.settings.getSettings().serviceKey,
): MCPServerConfig | undefined {
  const server = findBuiltinServer(id)
  if (!server) return undefined
  const headers = credential ? { authorization: `Bearer ${credential}` } : undefined
  const transport = { type: 'http' as const, url: `${addresses.mcpGateway}/${id}`, headers }
  return { id, name: server.name, enabled: true, protocolMode: 'legacy', transport }
}

/** All that start with the program, in the order in which models see their tools. */
export function listServersOfSettings({ mcp, serviceKey }: Settings): MCPServerConfig[] {
  const builtin = mcp.enabledBuiltinServers.flatMap(id => getBuiltinServerConfig(id, serviceKey) ?? [])
  return [...builtin, ...mcp.servers]
}
