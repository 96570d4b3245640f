/*
 * Shows how many skills are enabled and lists them, so that a press closes the panel and hands the
 * skill's name to the chat. With none to list, a button leads to the settings instead.
 */
import { Loader } from '@mantine/core'
import { useTranslate } from '../../../../locales/translate'
import { useSettingsStore } from '../../../../platform/settings/current-settings'
import { Choice } from './choice'
import { useEnabledSkills } from './enabled-skills'
import { leaveForSettings, type PanelChat } from './panel-chat'
import { AddButton, Count } from './panel-parts'

/**
 * Counts the names in the settings, so the number doesn't wait for the list that the page loads.
 */
export const SkillsSummary = () => (
  <Count value={useSettingsStore(settings => settings.skills.enabledSkillNames.length)} />
)

/** Puts a skill into the message that is being written. */
export function SkillsPage({ chat }: { chat: PanelChat }) {
  const t = useTranslate()
  const skills = useEnabledSkills()
  const disabled = chat.status.capabilitiesDisabled
  // Has to come before the check for an empty list: undefined is no answer yet, while an empty
  // list means there are no skills.
  if (!skills) return <Loader size={16} className="mx-auto my-4" />
  if (skills.length === 0) {
    return (
      <AddButton disabled={disabled} onClick={() => leaveForSettings(chat, '/skills')}>
        {t('Add Skills')}
      </AddButton>
    )
  }
  return skills.map(({ name, description }) => (
    <Choice
      key={name}
      title={`/${name}`}
      text={description && <span className="line-clamp-2">{description}</span>}
      disabled={disabled}
      onClick={() => {
        chat.close()
        chat.onSkillSelect(name)
      }}
    />
  ))
}
