// The MCP servers that people have set up themselves: what is stored of them, and what runs.
import { omit } from 'es-toolkit'
import type { MCPServerConfig, MCPSettings } from '../../../shared/settings/settings'
import { rendererApplication } from '../../platform/application'
import { mcpController } from './mcp-controller'
import type { TriedSignIn } from './sign-in-places'

/** Puts a server into the place of the one with its id, or at the end, and lets it run as it says now. */
export function saveServer(server: MCPServerConfig, signIn?: TriedSignIn): void {
  rendererApplication.settings.updateSettings(({ mcp }) => ({
    mcp: storeServer(mcp, { ...server, isKnown: true }, signIn),
  }))
  void mcpController.updateServer(server)
}

export function deleteServer(id: string): void {
  rendererApplication.settings.updateSettings(({ mcp }) => ({
    mcp: { ...mcp, servers: mcp.servers.filter(server => server.id !== id), oauth: omit(mcp.oauth ?? {}, [id]) },
  }))
  void mcpController.stopServer(id)
}

/** They stay off until people switch them on. */
export function addServers(servers: readonly MCPServerConfig[]): void {
  rendererApplication.settings.updateSettings(({ mcp }) => ({
    mcp: { ...mcp, servers: [...mcp.servers, ...servers] },
  }))
}

/** A sign-in stays with a server only as long as that stays at the same origin. */
function storeServer(mcp: MCPSettings, server: MCPServerConfig, signIn: TriedSignIn | undefined): MCPSettings {
  const known = mcp.servers.find(({ id }) => id === server.id)
  const servers = known ? mcp.servers.map(other => (other === known ? server : other)) : [...mcp.servers, server]
  const origin = getOrigin(server)
  const tried = signIn?.origin === origin ? signIn?.read() : undefined
  if (!tried && known && getOrigin(known) === origin) return { ...mcp, servers }
  const others = omit(mcp.oauth ?? {}, [server.id])
  return { ...mcp, servers, oauth: tried ? { ...others, [server.id]: tried } : others }
}

/** Undefined for programs, and for what is no address. */
export function getOrigin({ transport }: Pick<MCPServerConfig, 'transport'>): string | undefined {
  return transport.type === 'http' ? URL.parse(transport.url)?.origin : undefined
}
