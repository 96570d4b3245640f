/*
 * Builds the menu for an installed skill and carries out its two actions, the check for an update
 * and the deletion. Both tell their outcome by toast, and treat an error in the answer like one
 * that is thrown. A deletion that succeeds also switches the skill off in the settings and lets
 * the caller know.
 */
import { IconRefresh, IconTrash } from '@tabler/icons-react'
import type { DiscoveredSkill } from '../../../../shared/skills/skills'
import { skillsController } from '../../../agent/skills/skills'
import { translate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { toastActions } from '../../../platform/ui-state/toasts'
import { type ActionMenuItem, DANGER } from '../../render/components/action-menu/action-menu-items'
import { toastError } from '../../render/error-notices/toast-error'
import { turnSkill } from './enabled-skills'

/**
 * A plain function and no component, so it uses translate and not the hook. The texts are set when
 * the menu is built.
 */
export function getInstalledSkillActions({ name }: DiscoveredSkill, onDeleted: () => void): ActionMenuItem[] {
  return [
    { text: translate('Check Update'), icon: IconRefresh, onClick: () => checkForUpdate(name) },
    {
      text: translate('Delete'),
      icon: IconTrash,
      color: DANGER,
      doubleCheck: { text: translate('Confirm Delete?'), color: DANGER },
      onClick: async () => {
        // deleteSkill answers false for a failure that it has already shown, so nothing more is to
        // be done here in that case.
        if (await deleteSkill(name)) onDeleted()
      },
    },
  ]
}

async function checkForUpdate(name: string) {
  const describe = (reason?: string) => reason ?? translate('Failed to check for updates')
  try {
    const { hasUpdate, error } = await platform.checkForSkillUpdate(name)
    // Comes before hasUpdate, or a failed check with hasUpdate false would be announced as 'No
    // updates'.
    if (error) toastError(error, describe)
    else if (hasUpdate) toastActions.add(translate('Update available for {{name}}', { name }))
    else toastActions.add(translate('No updates for {{name}}', { name }))
  } catch (error) {
    toastError(error, describe)
  }
}

/**
 * True only if the controller reports success. Errors are caught and shown here, so the menu needs
 * no handling of its own.
 */
async function deleteSkill(name: string): Promise<boolean> {
  const describe = (reason?: string) => reason ?? translate('Failed to delete skill')
  try {
    const { success, error } = await skillsController.deleteSkill(name)
    if (success) {
      // Only after the deletion has succeeded, so a skill that could not be deleted keeps its
      // setting.
      turnSkill(name, false)
      toastActions.add(translate('Skill deleted'))
    } else toastError(error, describe)
    return success
  } catch (error) {
    toastError(error, describe)
    return false
  }
}
