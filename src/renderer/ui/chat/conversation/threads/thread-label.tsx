/*
 * Shows a pill with the title and time of a thread, and puts the actions on that thread into a
 * menu. The list of actions is built at each rendering: two are there in every mode, the others
 * are added in chat mode. The thread list is opened through the atom that the drawer reads, so
 * label and drawer need no direct link.
 */
import { IconArrowForwardUp, IconList, IconMessages } from '@tabler/icons-react'
import { getDefaultStore } from 'jotai'
import { memo } from 'react'
import type { ThreadHistoryItem } from '../../../../../shared/session/session'
import type { CurrentThreadTarget } from '../../../../core/session/current-thread'
import type { SessionMode } from '../../../../engine/actions/session-mode'
import { moveThreadToConversations, switchThread } from '../../../../engine/actions/threads'
import { useTranslate } from '../../../../locales/translate'
import { showThreadHistoryDrawerAtom } from '../../../../platform/ui-state/panels'
import { ActionMenu } from '../../../render/components/action-menu/action-menu'
import type { ActionMenuItem } from '../../../render/components/action-menu/action-menu-items'
import { TestId } from '../../../test-ids'
import { runAction } from '../../message/message-actions/run-action'
import { PillDivider, pillClass } from '../forks/pill-divider'
import { deleteAction, getThreadTitle, renameAction } from './thread-actions'

/**
 * Compared shallowly by `memo`: new objects make the label render again even if their content is
 * equal.
 */
interface ThreadLabelProps {
  thread: ThreadHistoryItem
  /**
   * Describes the current thread of the chat, which need not be `thread`. It supplies the session
   * id and goes along with a deletion.
   */
  currentThreadTarget: CurrentThreadTarget
  sessionMode: SessionMode
}

/** Marks in the chat where a thread begins, and holds what can be done with it. */
export const ThreadLabel = memo(({ thread, currentThreadTarget, sessionMode }: ThreadLabelProps) => {
  const t = useTranslate()
  const { sessionId } = currentThreadTarget
  // Writes to the store without subscribing, so opening the drawer doesn't render the labels
  // again. The drawer has to read the default store as well.
  const showInList = () => getDefaultStore().set(showThreadHistoryDrawerAtom, true)
  const items: ActionMenuItem[] = [
    renameAction(sessionId, thread.id, t),
    { text: t('Show in Thread List'), icon: IconList, onClick: showInList },
  ]
  // A thread whose id equals that of the session can't be continued: the item stays visible but is
  // disabled.
  if (sessionMode === 'chat') {
    items.push(
      {
        text: t('Continue this thread'),
        icon: IconArrowForwardUp,
        disabled: thread.id === sessionId,
        onClick: runAction(() => switchThread(sessionId, thread.id)),
      },
      {
        text: t('Move to Conversations'),
        icon: IconMessages,
        onClick: runAction(() => moveThreadToConversations(sessionId, thread.id)),
      },
      { divider: true },
      deleteAction(thread, currentThreadTarget, t),
    )
  }
  return (
    <PillDivider>
      <ActionMenu items={items} position="bottom" title={getThreadTitle(thread, t)}>
        <button
          type="button"
          data-testid={TestId.message.threadLabel}
          className={`${pillClass} hover:bg-background-hover`}
          onDoubleClick={showInList}
        >
          <span dir="auto" className="truncate">
            # {getThreadTitle(thread, t)}
          </span>
          {thread.createdAtLabel && <span className="shrink-0 text-tint-tertiary">{thread.createdAtLabel}</span>}
        </button>
      </ActionMenu>
    </PillDivider>
  )
})
// The arrow function passed to `memo` has no name of its own to show in developer tools.
ThreadLabel.displayName = 'ThreadLabel'
