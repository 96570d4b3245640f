/*
 * Lists the user's own MCP servers as cards, after a first tile that opens the registry for adding
 * one. The registry's code is loaded when it is first needed. Each card shows its transport type
 * and a button that opens the edit dialog with that server, and a card that is off also describes
 * what switching it on would use.
 */
import { Badge, Button } from '@mantine/core'
import { IconPlus } from '@tabler/icons-react'
import { useSearch } from '@tanstack/react-router'
import { lazy, Suspense, useState } from 'react'
import type { MCPServerConfig } from '../../../../shared/settings/settings'
import { useTranslate } from '../../../locales/translate'
import { useMcpSettings } from '../../../platform/settings/current-settings'
import { DecisionText } from '../../chat/message/tool-calls/decision-text'
import { openConfigModal } from './register-config-modal'
import { ServerCard, ServerGrid } from './server-card'
import { describeTransport } from './server-form'

/**
 * The import starts when this is first rendered, which the section puts off until the first click.
 * React's lazy expects a default export, so the named one is wrapped into an object that has it.
 */
const ServerRegistrySpotlight = lazy(async () => ({
  default: (await import('./server-registry-spotlight')).ServerRegistrySpotlight,
}))

/** The servers that people have set up themselves. */
export function CustomServersSection() {
  const t = useTranslate()
  const { servers } = useMcpSettings()
  // Has three states. Undefined means never opened, so the registry is neither mounted nor loaded.
  // After the first click it is true or false, and false keeps the component mounted but closed,
  // ready to open again.
  const [isAdding, setAdding] = useState<boolean>()
  return (
    <section className="flex flex-col gap-3">
      <h3 className="font-semibold">{t('Custom MCP Servers')}</h3>
      <ServerGrid>
        <li>
          <button
            type="button"
            className="flex size-full max-h-36 min-h-24 items-center justify-center gap-2 rounded-lg border border-line-button border-dashed p-3 font-medium hover:bg-background-hover"
            onClick={() => setAdding(true)}
          >
            <IconPlus size={18} aria-hidden />
            {t('Add Server')}
          </button>
        </li>
        {servers.map(server => (
          <OwnServerCard key={server.id} server={server} />
        ))}
      </ServerGrid>
      {isAdding !== undefined && (
        <Suspense>
          <ServerRegistrySpotlight opened={isAdding} onClose={() => setAdding(false)} />
        </Suspense>
      )}
    </section>
  )
}

function OwnServerCard({ server }: { server: MCPServerConfig }) {
  const t = useTranslate()
  const { id, name, enabled, transport } = server
  // True for the card whose id stands in the search of the address: with "?server=abc" only the
  // card "abc" is wanted. Selecting the comparison instead of the id means that a change of the
  // address renders just the cards whose answer changes. With strict off the hook reads the search
  // of whichever route is showing.
  const isWanted = useSearch({ strict: false, select: (search: Record<string, unknown>) => search.server === id })
  return (
    <ServerCard
      id={id}
      name={name}
      isOn={enabled}
      isWanted={isWanted}
      program={transport.type === 'stdio' ? transport.command : undefined}
    >
      {/* Some come from a text that people have only copied: before they switch it on they see what that starts. */}
      {!enabled && (
        <DecisionText text={describeTransport(transport)} label={name} className="text-xs text-tint-secondary" />
      )}
      <div className="mt-auto flex items-center justify-between gap-2">
        <Badge tt="lowercase" color="parlane-secondary">
          {transport.type}
        </Badge>
        <Button
          size="compact-sm"
          variant="subtle"
          aria-label={t('{{label}}: {{value}}', { label: t('Edit'), value: name })}
          onClick={() => openConfigModal({ mode: 'edit', server })}
        >
          {t('Edit')}
        </Button>
      </div>
    </ServerCard>
  )
}
