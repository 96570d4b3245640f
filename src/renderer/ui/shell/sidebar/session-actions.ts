// What a chat's row in the list does with its chat.
import type { SessionMetaRecord } from '../../../../shared/session/session'
import { getRouteSessionId, switchCurrentSession } from '../../../engine/actions/switch-session'
import { translate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { navigate } from '../../../platform/ui-state/navigation'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { toastActions } from '../../../platform/ui-state/toasts'
import { showSessionArchiveUndo } from '../../render/components/archive-undo'
import { openDialog } from '../../render/components/dialogs/dialogs'

/** With more archived chats than this, people are asked whether to clean them up. */
export const ARCHIVED_SESSION_CLEANUP_THRESHOLD = 600

const log = getLogger('session-list')

/**
 * The new state comes from the record passed in, where a missing `starred` counts as not pinned
 * and becomes true.
 */
export async function togglePin({ id, starred }: SessionMetaRecord): Promise<void> {
  try {
    await rendererApplication.sessions.updateSession(id, { starred: !starred })
  } catch (error) {
    log.error('Failed to pin session:', error)
  }
}

export async function renameSession(session: SessionMetaRecord, text: string): Promise<void> {
  const name = text.trim()
  // An empty name, or the old one with spaces around it, such as ' Plans ' for 'Plans', writes
  // nothing and leaves the chat as it is.
  if (!name || name === session.name) return
  try {
    await rendererApplication.sessions.updateSession(session.id, { name })
  } catch (error) {
    log.error('Failed to rename session:', error)
  }
}

/** Takes the chat out of the list; a notice offers to undo that. */
export async function archiveSession(id: string): Promise<void> {
  const { sessions } = rendererApplication
  try {
    await sessions.archiveSession(id)
  } catch (error) {
    log.error('Failed to archive session:', error)
    toastActions.add(translate('Failed to archive chat. Please try again.'))
    // After a failure neither the undo notice nor the change of page may follow.
    return
  }
  showSessionArchiveUndo({
    t: translate,
    restore: () => sessions.restoreSession(id),
    openSession: () => switchCurrentSession(id),
  })
  // Only the chat on screen has to be left. Replacing the entry keeps Back from returning to the
  // archived chat.
  if (getRouteSessionId() === id) navigate('/', { replace: true })
  // The archiving is done by now, so a failure here is logged and does not reach the caller.
  await offerCleanup().catch(error => log.error('Failed to check archived session cleanup:', error))
}

async function offerCleanup(): Promise<void> {
  const count = ARCHIVED_SESSION_CLEANUP_THRESHOLD
  // Exactly 600 archived chats don't bring up the question, 601 do, and each further archiving
  // then asks again until the number falls.
  if ((await rendererApplication.sessions.countArchivedSessionsMeta()) <= count) return
  const isWanted = await openDialog('confirm', {
    title: translate('Too many archived chats'),
    message: translate('You have archived more than {{count}} chats. Do you want to clean them up now?', { count }),
    confirmText: translate('Clean up'),
  })
  if (isWanted) settingsNavigation.navigateToSettings('/archive')
}
