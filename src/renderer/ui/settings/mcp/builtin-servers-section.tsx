/*
 * Shows the built-in MCP servers as a grid of cards. The servers come from a constant, and the
 * settings hold just the ids of those that are switched on, so a card is on when its id is in that
 * list. A card that is on can also show a button that leads to the sign-in page.
 */
import { Button } from '@mantine/core'
import { BUILTIN_MCP_SERVERS } from '../../../agent/mcp/builtin-servers'
import { useNeedsSignIn } from '../../../agent/mcp/server-hooks'
import { useTranslate } from '../../../locales/translate'
import { useMcpSettings } from '../../../platform/settings/current-settings'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { ServerCard, ServerGrid } from './server-card'

/** What the hosted service runs for its users. */
export function BuiltinServersSection() {
  const t = useTranslate()
  const { enabledBuiltinServers } = useMcpSettings()
  return (
    <section className="flex flex-col gap-3">
      <h3 className="font-semibold">Parlane {t('Builtin MCP Servers')}</h3>
      <ServerGrid>
        {BUILTIN_MCP_SERVERS.map(({ id, name, description }) => (
          <ServerCard key={id} id={id} name={name} isOn={enabledBuiltinServers.includes(id)}>
            <p className="text-xs text-tint-secondary">{t(description)}</p>
            {enabledBuiltinServers.includes(id) && <SignInButton id={id} />}
          </ServerCard>
        ))}
      </ServerGrid>
    </section>
  )
}

function SignInButton({ id }: { id: string }) {
  const t = useTranslate()
  // The question is asked in a component of its own because that is mounted only for servers that
  // are on; a hook could not be called conditionally inside the loop.
  if (!useNeedsSignIn(id)) return null
  return (
    <Button
      size="compact-sm"
      variant="light"
      className="mt-auto self-start"
      onClick={() => settingsNavigation.navigateToSettings('/parlane-ai')}
    >
      {t('Sign in to ParlaneAI')}
    </Button>
  )
}
