import { IconRefresh, IconTrash } from '@tabler/icons-react'
import type { DiscoveredSkill } from '../../../../shared/skills/skills'
import { skillsController } from '../../../agent/skills/skills'
import { translate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { toastActions } from '../../../platform/ui-state/toasts'
import { type ActionMenuItem, DANGER } from '../../render/components/action-menu/action-menu-items'
import { turnSkill } from './enabled-skills'
import { tellFailure } from './tell-failure'

export function getInstalledSkillActions({ name }: DiscoveredSkill, onDeleted: () => void): ActionMenuItem[] {
  return [
    { text: translate('Check Update'), icon: IconRefresh, onClick: () => checkForUpdate(name) },
    {
      text: translate('Delete'),
      icon: IconTrash,
      color: DANGER,
      doubleCheck: { text: translate('Confirm Delete?'), color: DANGER },
      onClick: async () => {
        if (await deleteSkill(name)) onDeleted()
      },
    },
  ]
}

async function checkForUpdate(name: string) {
  try {
    const { hasUpdate, error } = await platform.checkForSkillUpdate(name)
    if (error) toastActions.add(translate.any(error))
    else if (hasUpdate) toastActions.add(translate('Update available for {{name}}', { name }))
    else toastActions.add(translate('No updates for {{name}}', { name }))
  } catch (error) {
    tellFailure(error, translate('Failed to check for updates'))
  }
}

async function deleteSkill(name: string): Promise<boolean> {
  try {
    const { success, error } = await skillsController.deleteSkill(name)
    if (success) turnSkill(name, false)
    toastActions.add(success ? translate('Skill deleted') : translate.any(error || translate('Failed to delete skill')))
    return success
  } catch (error) {
    tellFailure(error, translate('Failed to delete skill'))
    return false
  }
}
