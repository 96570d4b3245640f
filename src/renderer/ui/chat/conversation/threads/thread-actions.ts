// What the label of a thread and its row in the drawer offer alike.
import { IconPencil, IconTrash } from '@tabler/icons-react'
import type { ThreadHistoryItem } from '../../../../../shared/session/session'
import type { CurrentThreadTarget } from '../../../../core/session/current-thread'
import { removeThread } from '../../../../engine/actions/threads'
import type { Translate } from '../../../../locales/translate'
import type { ActionMenuAction } from '../../../render/components/action-menu/action-menu-items'
import { openDialog } from '../../../render/components/dialogs/dialogs'
import { runAction } from '../../message/message-actions/run-action'
import './thread-name-edit'

export function renameAction(sessionId: string, threadId: string, t: Translate): ActionMenuAction {
  return {
    text: t('Edit Thread Name'),
    icon: IconPencil,
    onClick: () => openDialog('thread-name-edit', { sessionId, threadId }),
  }
}

/** The shown thread is deleted only while it is still the one that people saw when they opened the menu. */
export function deleteAction(thread: ThreadHistoryItem, target: CurrentThreadTarget, t: Translate): ActionMenuAction {
  return {
    text: t('Delete'),
    icon: IconTrash,
    doubleCheck: true,
    onClick: runAction(() => removeThread(target.sessionId, thread.id, target)),
  }
}

export function getThreadTitle({ name }: ThreadHistoryItem, t: Translate): string {
  return name || t('New Thread')
}
