/*
 * Shows the MCP servers with a switch and a coloured dot for each, and counts the enabled ones for
 * the panel. Builtin servers are on when their id is in a list, while the user's own carry a flag.
 * The page reads both from the settings and hands each row a function for its switch, and the row
 * looks up the live status by id.
 */
import { Divider, Switch } from '@mantine/core'
import { BUILTIN_MCP_SERVERS } from '../../../../agent/mcp/builtin-servers'
import type { McpServerStatus } from '../../../../agent/mcp/mcp-server'
import { useMCPServerStatus, useToggleMCPServer } from '../../../../agent/mcp/server-hooks'
import { useTranslate } from '../../../../locales/translate'
import { useMcpSettings } from '../../../../platform/settings/current-settings'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { leaveForSettings, type PanelChat } from './panel-chat'
import { AddButton, Count } from './panel-parts'

export function McpSummary() {
  const { servers, enabledBuiltinServers } = useMcpSettings()
  // Two enabled servers among three of the user's own, plus one enabled builtin server, give 3.
  return <Count value={servers.filter(({ enabled }) => enabled).length + enabledBuiltinServers.length} />
}

/**
 * Builtin servers are listed even when they are off, so the button for a first server depends on
 * what is enabled or added, not on whether there are rows.
 */
export function McpPage({ chat }: { chat: PanelChat }) {
  const t = useTranslate()
  const { servers, enabledBuiltinServers } = useMcpSettings()
  const toggle = useToggleMCPServer()
  // Shared by the rows of both lists. For the user's own servers a later onEnabledChange replaces
  // this one: switching off is direct, but switching on a server that is not known opens its
  // settings and leaves it off.
  const row = { disabled: chat.status.capabilitiesDisabled, onEnabledChange: toggle }
  return (
    <>
      {BUILTIN_MCP_SERVERS.map(({ id, name }) => (
        <McpServerToggleRow key={id} id={id} name={name} enabled={enabledBuiltinServers.includes(id)} {...row} />
      ))}
      {servers.length > 0 && <Divider my={4} />}
      {servers.map(({ id, name, enabled, isKnown }) => (
        <McpServerToggleRow
          key={id}
          id={id}
          name={name}
          enabled={enabled}
          {...row}
          // Others may have written what it starts, and only its card shows that.
          onEnabledChange={enabled || isKnown ? toggle : () => leaveForSettings(chat, `/mcp?server=${id}`)}
        />
      ))}
      {servers.length === 0 && enabledBuiltinServers.length === 0 && (
        <AddButton className="mt-2" disabled={row.disabled} onClick={() => leaveForSettings(chat, '/mcp')}>
          {t('Add your first MCP server')}
        </AddButton>
      )}
    </>
  )
}

interface McpServerToggleRowProps {
  id: string
  name: string
  enabled: boolean
  disabled: boolean
  onEnabledChange: (id: string, isOn: boolean) => void
}

function McpServerToggleRow({ id, name, enabled, disabled, onEnabledChange }: McpServerToggleRowProps) {
  const status = useMCPServerStatus(id)
  // The switch is locked while a server is between two states, so it can't be flipped again before
  // the change is done.
  const isChanging = status?.state === 'starting' || status?.state === 'stopping'
  return (
    <div className="flex items-center gap-2 px-2 py-1.5">
      <ServerState status={status} />
      <span className="min-w-0 flex-1 truncate">{name}</span>
      <Switch
        aria-label={name}
        checked={enabled}
        disabled={disabled || isChanging}
        onChange={event => onEnabledChange(id, event.currentTarget.checked)}
      />
    </div>
  )
}

const DOT_COLORS: Record<McpServerStatus['state'], string> = {
  idle: 'bg-tint-tertiary/50',
  running: 'bg-fill-success',
  starting: 'animate-pulse bg-fill-brand',
  stopping: 'animate-pulse bg-fill-warning',
}

function ServerState({ status }: { status: McpServerStatus | undefined }) {
  // The tooltip shows the error to those who point at the dot, and a hidden text gives it to
  // screen readers.
  const error = status?.error
  return (
    <AppTooltip label={error} disabled={!error} multiline maw={300}>
      <span className="flex">
        <McpServerStatusDot status={status} />
        {error && <span className="sr-only">{error}</span>}
      </span>
    </AppTooltip>
  )
}

/** Only the colour: why a server does not run stands beside it. */
export function McpServerStatusDot({ status }: { status: McpServerStatus | undefined }) {
  // Without a status the server counts as idle. An error outranks the state, so a server that is
  // running with an error gets the error colour.
  const { state = 'idle', error } = status ?? {}
  return <span className={`size-2 shrink-0 rounded-full ${error ? 'bg-fill-error' : DOT_COLORS[state]}`} />
}
