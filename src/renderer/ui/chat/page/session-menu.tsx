/*
 * Builds the menu for a whole chat from a list of items that ActionMenu draws. The list is put
 * together on each render, so the text and icon of the width item follow the stored setting.
 * Copying and deleting wait for their work to succeed before they report it or leave the page.
 */
import { ActionIcon } from '@mantine/core'
import { IconArrowsHorizontal, IconArrowsMinimize, IconCopy, IconDots, IconTrash } from '@tabler/icons-react'
import { deleteSession } from '../../../engine/actions/session-list'
import { useTranslate } from '../../../locales/translate'
import { getLogger } from '../../../platform/logging/logger'
import { navigate } from '../../../platform/ui-state/navigation'
import { toastActions } from '../../../platform/ui-state/toasts'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { ActionMenu } from '../../render/components/action-menu/action-menu'
import type { ActionMenuItem } from '../../render/components/action-menu/action-menu-items'
import { useIsLargeScreen } from '../../render/theme/screen-size'
import { TestId } from '../../test-ids'

const log = getLogger('session-page')

/** What can be done with the chat as a whole. */
export function SessionMenu({ sessionId }: { sessionId: string }) {
  const t = useTranslate()
  const isLarge = useIsLargeScreen()
  const widthFull = useUIStore(ui => ui.widthFull)
  const setWidthFull = useUIStore(ui => ui.setWidthFull)

  // The notice comes after the write, so a clipboard that refuses never leads to a message that
  // the id was copied.
  const copyId = async () => {
    await navigator.clipboard.writeText(sessionId)
    toastActions.add(t('copied to clipboard'), 2000)
  }
  // The page is left only after the deletion has succeeded; on failure the error is logged and the
  // chat stays open. Replacing the history entry keeps Back from returning to a chat that is gone.
  const remove = async () => {
    try {
      await deleteSession(sessionId)
      navigate('/', { replace: true })
    } catch (error) {
      log.error('Failed to delete session:', error)
    }
  }

  // The divider belongs to this group, so that on a small screen, where the group is left out, the
  // menu doesn't begin with a line.
  const width: ActionMenuItem[] = [
    {
      text: widthFull ? t('Standard Width') : t('Full Width'),
      icon: widthFull ? IconArrowsMinimize : IconArrowsHorizontal,
      onClick: () => setWidthFull(!widthFull),
      testId: TestId.session.widthToggle,
    },
    { divider: true },
  ]
  const items: ActionMenuItem[] = [
    ...(isLarge ? width : []),
    { text: t('Copy Conversation ID'), icon: IconCopy, onClick: copyId },
    { divider: true },
    {
      text: t('Delete Current Session'),
      icon: IconTrash,
      doubleCheck: true,
      onClick: remove,
      testId: TestId.session.delete,
      confirmTestId: TestId.session.deleteConfirm,
    },
  ]
  return (
    <div data-controls>
      <ActionMenu items={items} position="bottom-end" contentTestId={TestId.session.headerMenu}>
        <ActionIcon aria-label={t('More')} data-testid={TestId.session.headerMenuTrigger}>
          <IconDots size={20} />
        </ActionIcon>
      </ActionMenu>
    </div>
  )
}
