/*
 * Draws the search control and the menu in the header of a chat. The entries are put together on
 * each render from the screen size, the width setting, the chat's mode and its threads. Most
 * entries call the engine through `runAction`, while search, page width and thread history only
 * change the state of the interface.
 */
import { ActionIcon, Button } from '@mantine/core'
import {
  IconArrowsHorizontal,
  IconArrowsMinimize,
  IconCopy,
  IconCopyPlus,
  IconDots,
  IconEraser,
  IconFileExport,
  IconHistory,
  IconSearch,
  IconTrash,
} from '@tabler/icons-react'
import { useSetAtom } from 'jotai'
import { clear, copyAndSwitchSession, deleteSession } from '../../../engine/actions/session-list'
import { isThreadHistoryAvailable } from '../../../engine/actions/session-mode'
import { useSessionMode } from '../../../engine/actions/work-mode'
import { useTranslate } from '../../../locales/translate'
import { useSessionPart } from '../../../platform/session-cache/use-session-part'
import { navigate } from '../../../platform/ui-state/navigation'
import { showThreadHistoryDrawerAtom } from '../../../platform/ui-state/panels'
import { toastActions } from '../../../platform/ui-state/toasts'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { ActionMenu } from '../../render/components/action-menu/action-menu'
import type { ActionMenuItem } from '../../render/components/action-menu/action-menu-items'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { useIsLargeScreen, useIsSmallScreen } from '../../render/theme/screen-size'
import { TestId } from '../../test-ids'
import { runAction } from '../message/message-actions/run-action'
import '../export/export-chat'
import { confirmSessionDeletion } from './confirm-session-deletion'

/** What can be done with the chat as a whole. */
export function ChatMenu({ sessionId }: { sessionId: string }) {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  // A separate test from `isSmall`: a screen that is neither gets the search button with its text,
  // but no entry for the width.
  const isLarge = useIsLargeScreen()
  const setOpenSearchDialog = useUIStore(ui => ui.setOpenSearchDialog)
  const widthFull = useUIStore(ui => ui.widthFull)
  const setWidthFull = useUIStore(ui => ui.setWidthFull)
  const showThreadHistory = useSetAtom(showThreadHistoryDrawerAtom)
  const mode = useSessionMode(sessionId)
  const threads = useSessionPart(sessionId, session => session.threads)
  // Depends on the mode as well as on the threads, so the entry can come or go when the mode
  // changes.
  const hasHistory = isThreadHistoryAvailable({ threads }, mode)

  const search = () => setOpenSearchDialog(true)
  // The note appears only after the clipboard has accepted the text.
  const copyId = async () => {
    await navigator.clipboard.writeText(sessionId)
    toastActions.add(t('copied to clipboard'), 2000)
  }
  // Order matters: ask, delete, then leave. Whoever declines stays in the chat, and if the
  // deletion throws, the page does not change either.
  const remove = async () => {
    if (!(await confirmSessionDeletion(sessionId))) return
    await deleteSession(sessionId)
    // Replaces the entry in the browser history, so that Back does not return to the address of
    // the deleted chat.
    navigate('/', { replace: true })
  }

  // Entries that concern only how the chat is shown. There may be none, one or two of them.
  const view: ActionMenuItem[] = []
  if (isLarge) {
    view.push({
      text: widthFull ? t('Standard Width') : t('Full Width'),
      icon: widthFull ? IconArrowsMinimize : IconArrowsHorizontal,
      // Sets the opposite of the value that the label was drawn from, so the text and the effect
      // agree.
      onClick: () => setWidthFull(!widthFull),
      testId: TestId.session.widthToggle,
    })
  }
  if (hasHistory) {
    view.push({
      text: t('Thread History'),
      icon: IconHistory,
      onClick: () => showThreadHistory(true),
      testId: TestId.session.threadHistory,
    })
  }
  // Without this check the menu would begin with a divider whenever both entries are absent, for
  // example on a small screen in a chat without history. With both present, the divider is the
  // third item.
  if (view.length > 0) view.push({ divider: true })
  // The two entries that remove content are set apart by a divider and carry `doubleCheck`, with a
  // test id of its own for the confirming step. Deleting also passes through the question in
  // `remove`.
  const items: ActionMenuItem[] = [
    ...view,
    {
      text: t('Duplicate Conversation'),
      icon: IconCopyPlus,
      onClick: runAction(() => copyAndSwitchSession(sessionId)),
      testId: TestId.session.duplicate,
    },
    { text: t('Copy Conversation ID'), icon: IconCopy, onClick: copyId },
    {
      text: t('Export Chat'),
      icon: IconFileExport,
      // The dialog is opened by name, and `void` drops the promise. The import of
      // `../export/export-chat` at the top binds nothing, so it is there for its side effects
      // alone; do not take it for a leftover.
      onClick: () => void openDialog('export-chat'),
      testId: TestId.session.export,
    },
    { divider: true },
    {
      text: t('Clear All Messages'),
      icon: IconEraser,
      doubleCheck: true,
      onClick: runAction(() => clear(sessionId)),
      testId: TestId.session.clearMessages,
      confirmTestId: TestId.session.clearMessagesConfirm,
    },
    {
      text: t('Delete Current Session'),
      icon: IconTrash,
      doubleCheck: true,
      onClick: runAction(remove),
      testId: TestId.session.delete,
      confirmTestId: TestId.session.deleteConfirm,
    },
  ]
  // Both forms of the search control share one handler and one test id, so tests find it at any
  // width. The icon alone has no text, hence its label for screen readers.
  return (
    <div data-controls className="flex items-center gap-1">
      {isSmall ? (
        <ActionIcon aria-label={t('Search')} data-testid={TestId.session.searchTrigger} onClick={search}>
          <IconSearch size={18} />
        </ActionIcon>
      ) : (
        <Button
          variant="subtle"
          color="parlane-secondary"
          size="compact-sm"
          leftSection={<IconSearch size={16} />}
          data-testid={TestId.session.searchTrigger}
          onClick={search}
        >
          {t('Search')}...
        </Button>
      )}
      <ActionMenu items={items} position="bottom-end" contentTestId={TestId.session.headerMenu}>
        <ActionIcon aria-label={t('More')} data-testid={TestId.session.headerMenuTrigger}>
          <IconDots size={20} />
        </ActionIcon>
      </ActionMenu>
    </div>
  )
}
