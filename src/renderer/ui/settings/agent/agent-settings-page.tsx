/*
 * Lays out the settings of the agent: the switch for suggesting Work Mode, the rows registered
 * under the page name Agent, the editor for its Soul and the two sections on memories. The page
 * handles only the switch itself; the other parts get no state from it and bring their own.
 */
import { Divider, Switch } from '@mantine/core'
import { useTranslate } from '../../../locales/translate'
import { featureFlags } from '../../../platform/feature-flags'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { SettingRows } from '../rows/setting-rows'
import { CopilotMemoriesSection } from './copilot-memories-section'
import { MemoriesSection } from './memories-section'
import { SoulEditor } from './soul-editor'

/** What the agent is, what it remembers, and how it offers itself. */
export function AgentSettingsPage() {
  const t = useTranslate()
  // Value and setter come from the UI store through separate selectors, so the page renders again
  // only when one of them changes. The hooks run even if the feature flag hides the switch, since
  // hooks must not depend on a condition.
  const suggestsWorkMode = useUIStore(ui => ui.agentModeSmartSwitchingDefault)
  const setSuggestsWorkMode = useUIStore(ui => ui.setAgentModeSmartSwitchingDefault)
  return (
    <div className="flex flex-col gap-6">
      <div className="flex flex-col gap-2">
        <h2 className="text-xl font-semibold">{t('Agent')}</h2>
        <p className="text-tint-secondary">{t('Configure default agent behavior, its Soul, and its memories.')}</p>
      </div>
      {featureFlags.agentMode && (
        <Switch
          label={t('Smart Switching')}
          description={t('Suggest Work Mode on the first message.')}
          checked={suggestsWorkMode}
          onChange={event => setSuggestsWorkMode(event.currentTarget.checked)}
        />
      )}
      <SettingRows page="Agent" />
      <Divider />
      <section className="flex flex-col gap-3">
        <h3 className="font-semibold">Soul</h3>
        <p className="text-tint-secondary">
          {t(
            'Soul defines who your agent is — persona, tone, and boundaries. It replaces per-session system prompts in agent mode and is loaded when an agent session starts.',
          )}
        </p>
        <SoulEditor />
      </section>
      <Divider />
      <MemoriesSection />
      <CopilotMemoriesSection />
    </div>
  )
}
