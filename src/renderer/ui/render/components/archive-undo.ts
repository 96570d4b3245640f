import type { Translate } from '../../../locales/translate'
import { getLogger } from '../../../platform/logging/logger'
import { toastActions } from '../../../platform/ui-state/toasts'

/** How long the notices stay, in milliseconds. */
export const ARCHIVE_UNDO_DURATION = 8000
export const RESTORE_CONFIRMATION_DURATION = 5000

const log = getLogger('archive-undo')

interface ArchivedChat {
  t: Translate
  restore: () => Promise<unknown>
  /** Without it, as for several chats, nothing but the list tells that they are back. */
  openSession?: () => void
}

/** Tells that chats were archived, and offers to take that back, as often as it fails. */
export function showSessionArchiveUndo({ t, restore, openSession }: ArchivedChat): void {
  const undo = async () => {
    try {
      await restore()
    } catch (error) {
      log.error('Failed to restore archived session:', error)
      toastActions.add(t('Failed to restore chat. Please try again.'), ARCHIVE_UNDO_DURATION, {
        label: t('Retry'),
        onClick: undo,
      })
      return
    }
    if (!openSession) return
    toastActions.add(t('Chat restored'), RESTORE_CONFIRMATION_DURATION, { label: t('Open'), onClick: openSession })
  }
  toastActions.add(t('Archived. Manage archived chats in Settings.'), ARCHIVE_UNDO_DURATION, {
    label: t('Undo'),
    onClick: undo,
  })
}
