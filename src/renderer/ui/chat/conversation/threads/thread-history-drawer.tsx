/*
 * Lists the threads of a chat in a drawer whose open state lives in a shared atom, so that other
 * parts of the interface can open it. The list reads the threads and the current target out of the
 * session in one go and hands them down to its rows. A row scrolls to the first message of its
 * thread, or offers a menu to rename it and, in chat mode, to switch to it or delete it. Jumping
 * and switching both close the drawer.
 */
import { ActionIcon, Drawer } from '@mantine/core'
import { IconArrowsExchange, IconDots } from '@tabler/icons-react'
import { isEqual } from 'es-toolkit'
import { useAtom } from 'jotai'
import { useState } from 'react'
import type { Session, ThreadHistoryItem } from '../../../../../shared/session/session'
import { type CurrentThreadTarget, getCurrentThreadTarget } from '../../../../core/session/current-thread'
import { getCurrentThreadHistoryHash } from '../../../../core/session/threads'
import { switchThread } from '../../../../engine/actions/threads'
import { useSessionMode } from '../../../../engine/actions/work-mode'
import { useTranslate } from '../../../../locales/translate'
import { useSessionPart } from '../../../../platform/session-cache/use-session-part'
import { getLanguage, useLanguage } from '../../../../platform/settings/current-settings'
import { showThreadHistoryDrawerAtom } from '../../../../platform/ui-state/panels'
import { scrollToMessage } from '../../../../platform/ui-state/scroll-messages'
import { ActionMenu } from '../../../render/components/action-menu/action-menu'
import type { ActionMenuItem } from '../../../render/components/action-menu/action-menu-items'
import { useIsTopDialog } from '../../../render/components/open-dialogs'
import { TestId } from '../../../test-ids'
import { runAction } from '../../message/message-actions/run-action'
import { deleteAction, getThreadTitle, renameAction } from './thread-actions'

/** All threads of the chat, to go to one or to take it up again. */
export function ThreadHistoryDrawer({ sessionId }: { sessionId: string }) {
  const t = useTranslate()
  const language = useLanguage()
  const [isOpen, setOpen] = useAtom(showThreadHistoryDrawerAtom)
  // Escape closes the drawer only while it is the topmost dialog, so that the key doesn't close it
  // from beneath another one.
  const isTop = useIsTopDialog(isOpen)
  const close = () => setOpen(false)
  return (
    <Drawer
      opened={isOpen}
      onClose={close}
      closeOnEscape={isTop}
      position="right"
      title={t('Thread History')}
      closeButtonProps={{ 'aria-label': t('Close') }}
      attributes={{ content: { inert: !isOpen, 'data-testid': TestId.session.threadHistoryDrawer } }}
      styles={{ content: { flex: '0 0 auto', width: 'min(24rem, 75vw)', minWidth: 240 } }}
    >
      {/* Its times stay in the language in which it was read. */}
      <ThreadList key={language} sessionId={sessionId} close={close} />
    </Drawer>
  )
}

function ThreadList({ sessionId, close }: { sessionId: string; close: () => void }) {
  const mode = useSessionMode(sessionId)
  // `readHistory` builds new objects at each call; the deep comparison keeps an equal result from
  // counting as a change. Without a history the list is empty.
  const history = useSessionPart(sessionId, readHistory, isEqual)
  return (
    <ul>
      {history?.threads.map(thread => (
        <ThreadRow
          key={thread.id}
          thread={thread}
          target={history.target}
          canRestructure={mode === 'chat'}
          close={close}
        />
      ))}
    </ul>
  )
}

/**
 * Asks for the language outside React, so a change of language doesn't by itself lead to a new
 * reading; the key of the list sees to that. It stands outside the component to remain the same
 * function at each rendering.
 */
const readHistory = (session: Session) => ({
  threads: Object.values(getCurrentThreadHistoryHash(session, getLanguage())),
  target: getCurrentThreadTarget(session),
})

interface ThreadRowProps {
  thread: ThreadHistoryItem
  /**
   * Belongs to the chat, not to the row: each row gets the same one, for the session id and for
   * deleting.
   */
  target: CurrentThreadTarget
  canRestructure: boolean
  close: () => void
}

function ThreadRow({ thread, target, canRestructure, close }: ThreadRowProps) {
  const t = useTranslate()
  // Held here so that the menu's button, which on wide screens is transparent until hover or
  // focus, stays in sight while the menu is open.
  const [isMenuOpen, setMenuOpen] = useState(false)
  const { sessionId } = target
  const { id, firstMessageId, messageCount, createdAtLabel } = thread
  const jump = () => {
    scrollToMessage(sessionId, firstMessageId, 'start', 'smooth')
    close()
  }
  // Closes at once, without waiting for the switch, whose result goes back to `runAction`.
  const continueThread = runAction(() => {
    close()
    return switchThread(sessionId, id)
  })
  const items: ActionMenuItem[] = [renameAction(sessionId, id, t)]
  // Outside chat mode the menu holds nothing but the renaming.
  if (canRestructure) {
    items.push(
      { text: t('Switch'), icon: IconArrowsExchange, onClick: continueThread },
      { divider: true },
      deleteAction(thread, target, t),
    )
  }
  return (
    <li className="group flex items-center gap-1 rounded-md pe-1 hover:bg-background-hover">
      <button type="button" className="flex min-w-0 flex-1 items-center gap-2 px-2 py-2 text-start" onClick={jump}>
        <span className="min-w-6 rounded-full bg-background-tertiary px-1.5 text-center text-xs text-tint-secondary">
          {messageCount}
        </span>
        <span dir="auto" className="truncate">
          {getThreadTitle(thread, t)} {createdAtLabel && `(${createdAtLabel})`}
        </span>
      </button>
      <ActionMenu type="desktop" items={items} opened={isMenuOpen} onChange={setMenuOpen} position="bottom-end">
        <ActionIcon
          aria-label={t('More')}
          data-open={isMenuOpen || undefined}
          className="opacity-0 focus-visible:opacity-100 group-hover:opacity-100 data-open:opacity-100 max-sm:opacity-100"
        >
          <IconDots size={16} />
        </ActionIcon>
      </ActionMenu>
    </li>
  )
}
