// What screens show of MCP servers, and how they switch them.
import { union, without } from 'es-toolkit'
import { useEffect, useState } from 'react'
import type { MCPSettings } from '../../../shared/settings/settings'
import { translate } from '../../locales/translate'
import { trackEvent } from '../../platform/analytics/track-event'
import { rendererApplication } from '../../platform/application'
import { useSettingsStore } from '../../platform/settings/current-settings'
import { findBuiltinServer, getBuiltinServerConfig } from './builtin-servers'
import { mcpController } from './mcp-controller'
import type { McpServerStatus } from './mcp-server'

/** Switches a built-in server or one of the user's own. Nobody waits for it to start: `useMCPServerStatus` tells. */
export const useToggleMCPServer = () => toggleServer

/** Of the server that runs or last ran under this id; undefined until there was one. */
export function useMCPServerStatus(id: string): McpServerStatus | undefined {
  const [known, setKnown] = useState<{ id: string; status: McpServerStatus }>()
  useEffect(() => mcpController.subscribeToServerStatus(id, status => setKnown({ id, status })), [id])
  const needsSignIn = useNeedsSignIn(id)
  if (known?.id !== id) return undefined
  return known.status.error && needsSignIn ? { ...known.status, error: translate('Sign in required') } : known.status
}

/** The hosted service lets only people with an account use its servers, and merely refuses all others. */
export const useNeedsSignIn = (id: string) =>
  useSettingsStore(({ serviceKey }) => !serviceKey && findBuiltinServer(id) !== undefined)

function toggleServer(id: string, enabled: boolean): void {
  const isBuiltin = findBuiltinServer(id) !== undefined
  const { settings } = rendererApplication
  settings.updateSettings(({ mcp }) => ({
    mcp: isBuiltin ? switchBuiltin(mcp, id, enabled) : switchOwn(mcp, id, enabled),
  }))
  const server = isBuiltin
    ? getBuiltinServerConfig(id)
    : settings.getSettings().mcp.servers.find(known => known.id === id)
  if (!enabled) void mcpController.stopServer(id)
  else if (server) void mcpController.startServer(server)
  trackEvent('toggle_mcp_server', isBuiltin, enabled)
}

const switchBuiltin = (mcp: MCPSettings, id: string, enabled: boolean): MCPSettings => ({
  ...mcp,
  enabledBuiltinServers: enabled ? union(mcp.enabledBuiltinServers, [id]) : without(mcp.enabledBuiltinServers, id),
})

const switchOwn = (mcp: MCPSettings, id: string, enabled: boolean): MCPSettings => ({
  ...mcp,
  servers: mcp.servers.map(server => (server.id === id ? { ...server, enabled, isKnown: true } : server)),
})
