import { switchSkill } from '../../../core/settings/skill-settings'
import { rendererApplication } from '../../../platform/application'

/** Switches a skill on or off for all chats. */
export function turnSkill(name: string, isOn: boolean): void {
  rendererApplication.settings.updateSettings(({ skills }) => ({ skills: switchSkill(skills, name, isOn) }))
}
