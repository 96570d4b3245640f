import { useState } from 'react'
import type { MCPServerConfig } from '../../../../shared/settings/settings'
import { addServers } from '../../../agent/mcp/own-servers'
import { MCP_ENTRIES_COMMUNITY, MCP_ENTRIES_OFFICIAL, type McpRegistryEntry } from '../../../content/mcp-registry'
import { containsText } from '../../../core/format/contains-text'
import { useTranslate } from '../../../locales/translate'
import { trackEvent } from '../../../platform/analytics/track-event'
import { getLogger } from '../../../platform/logging/logger'
import { toastActions } from '../../../platform/ui-state/toasts'
import { Palette, PaletteRow, PaletteSection } from '../../render/components/palette'
import { openConfigModal } from './register-config-modal'
import { RegistryIcon } from './registry-icon'
import { parseServersFromJson } from './server-json'

const log = getLogger('mcp:import')

interface ServerRegistrySpotlightProps {
  opened: boolean
  onClose: () => void
}

/** Every way to a new server: by hand, from the clipboard, or one of those that are well known. */
export function ServerRegistrySpotlight({ opened, onClose }: ServerRegistrySpotlightProps) {
  const t = useTranslate()
  const [search, setSearch] = useState('')
  const isWanted = (row: { title: string; description: string }) => containsText(search, [row.title, row.description])

  const add = (server: Pick<MCPServerConfig, 'name' | 'transport'>) => {
    const added = { ...server, id: crypto.randomUUID(), enabled: true, protocolMode: 'auto' as const }
    void openConfigModal({ mode: 'add', server: added })
  }
  const importServers = async () => {
    const text = await navigator.clipboard.readText().catch(error => log.warn('The clipboard can not be read:', error))
    if (text === undefined) return
    const servers = parseServersFromJson(text)
    trackEvent('import_mcp_servers_from_json', servers.length)
    if (servers.length === 0) return toastActions.add(t('No MCP servers parsed from clipboard'))
    addServers(servers)
    const names = servers.map(({ name }) => name).join(', ')
    toastActions.add(
      t('{{label}}: {{value}}', {
        label: t('{{count}} MCP servers imported', { count: servers.length }),
        value: names,
      }),
    )
  }
  const choosing = (act: () => unknown) => () => {
    onClose()
    act()
  }
  const ways = [
    {
      title: t('Add Custom Server'),
      description: t('Configure MCP server manually'),
      act: () => add({ name: '', transport: { type: 'http', url: '' } }),
    },
    {
      title: t('Import from JSON in clipboard'),
      description: t('Import MCP servers from JSON in your clipboard'),
      act: importServers,
    },
  ]
  const rowsOf = (entries: readonly McpRegistryEntry[]) =>
    entries.filter(isWanted).map(({ name, title, description, icon, configuration }) => (
      <PaletteRow
        key={name}
        id={name}
        icon={<RegistryIcon icon={icon} name={name} />}
        label={title}
        description={description}
        hint={description}
        onChoose={choosing(() => {
          const { command, args, env } = configuration
          add({ name: title, transport: { type: 'stdio', command, args: [...args], env: env && { ...env } } })
        })}
      />
    ))
  return (
    <Palette
      opened={opened}
      onClose={onClose}
      label={t('Add Server')}
      placeholder={t('Search...')}
      search={search}
      onSearchChange={setSearch}
      emptyText={t('Nothing found...')}
    >
      <PaletteSection title={t('Add or Import')}>
        {ways.filter(isWanted).map(({ title, description, act }) => (
          <PaletteRow key={title} id={title} label={title} description={description} onChoose={choosing(act)} />
        ))}
      </PaletteSection>
      <PaletteSection title={t('Explore (official)')}>{rowsOf(MCP_ENTRIES_OFFICIAL)}</PaletteSection>
      <PaletteSection title={t('Explore (community)')}>{rowsOf(MCP_ENTRIES_COMMUNITY)}</PaletteSection>
    </Palette>
  )
}
