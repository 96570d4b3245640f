import { translate } from '../../../../locales/translate'
import { openDialog } from './dialogs'

/** For dialogs in which people write: one that closes takes along what they have not saved. */
export async function confirmDiscard(): Promise<boolean> {
  const answer = await openDialog('confirm', {
    title: translate('Discard Changes?'),
    message: translate('You have unsaved changes. Exiting will discard these changes.'),
    confirmText: translate('Discard Changes'),
    cancelText: translate('Continue Editing'),
    danger: true,
  })
  return answer !== false
}
