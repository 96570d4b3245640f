// What people do with copilots, their own and published ones.
import type { Copilot } from '../../../agent/copilots/copilot'
import { addOrUpdateMyCopilot, removeMyCopilot } from '../../../agent/copilots/my-copilots'
import { translate } from '../../../locales/translate'
import { getLogger } from '../../../platform/logging/logger'
import { tellUnsaved, toastActions } from '../../../platform/ui-state/toasts'
import { openDialog } from '../../render/components/dialogs/dialogs'
import './copilot-settings' // There by the time that somebody opens it, who may write at once.

const log = getLogger('copilots')

export const createCopilot = () => openDialog('copilot-settings', { onSave: addOrUpdateMyCopilot })

export const editCopilot = (copilot: Copilot) =>
  openDialog('copilot-settings', { copilot, mode: 'edit', onSave: addOrUpdateMyCopilot })

export const pinCopilot = (copilot: Copilot) =>
  tellFailure(addOrUpdateMyCopilot({ ...copilot, starred: !copilot.starred }))

/** Again for one that people have added before: theirs becomes the one that is published now. */
export function addPublishedCopilot(copilot: Copilot): Promise<void> {
  const { id, name, prompt, description, picUrl, backgroundImage, isToldByOthers } = copilot
  const avatar = copilot.avatar ?? (picUrl ? { type: 'url' as const, url: picUrl } : undefined)
  const own = { id, name, prompt, description, avatar, backgroundImage, isToldByOthers }
  return tellFailure(addOrUpdateMyCopilot(own).then(() => void toastActions.add(translate('Added to My Copilots'))))
}

export const deleteCopilot = ({ id }: Copilot) => tellFailure(removeMyCopilot(id))

async function tellFailure(change: Promise<void>): Promise<void> {
  try {
    await change
  } catch (error) {
    log.error('A copilot could not be changed:', error)
    tellUnsaved()
  }
}
