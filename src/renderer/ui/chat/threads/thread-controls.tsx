/*
 * Draws the control that starts a new thread, in one of two shapes. The outer component decides
 * from the session's mode whether there is anything to show, and from the screen size which shape
 * it takes. Both shapes work on the same thread object, which the caller owns and which carries
 * the start and rollback actions along with their flags. Nothing is stored here, so what is seen
 * follows from that object alone.
 */
import { ActionIcon, Button, Menu } from '@mantine/core'
import { IconArrowBackUp, IconMessagePlus, IconSettings } from '@tabler/icons-react'
import { useSessionAgentMode } from '../../../engine/actions/session-agent-mode'
import { isActionAvailableInMode, resolveSessionMode } from '../../../engine/actions/session-mode'
import { useTranslate } from '../../../locales/translate'
import { AppTooltip } from '../../render/components/app-tooltip'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { TestId } from '../../test-ids'
import type { UndoableThreadStart } from './use-undoable-thread-start'

interface ThreadControlsProps {
  sessionId: string
  thread: UndoableThreadStart
}

/** Begins a thread from the message box, where the chat can have several. */
export function ThreadControls({ sessionId, thread }: ThreadControlsProps) {
  const isSmall = useIsSmallScreen()
  // The hooks stand above the early return, since React needs them called in the same order on
  // every render.
  const mode = resolveSessionMode(useSessionAgentMode(sessionId).value)
  if (!isActionAvailableInMode('create-thread', mode)) return null
  return isSmall ? <ConversationSettingsMenu thread={thread} /> : <ThreadButton thread={thread} />
}

function ThreadButton({ thread }: { thread: UndoableThreadStart }) {
  const t = useTranslate()
  // Rollback takes the place of the start button, so the two are never offered together in this
  // shape. The menu for small screens has no such branch and always shows the start item.
  if (thread.canRollback) {
    return (
      <Button
        size="compact-sm"
        variant="light"
        radius="xl"
        leftSection={<IconArrowBackUp size={16} />}
        data-testid={TestId.chat.rollbackThread}
        onClick={thread.rollback}
      >
        {t('Rollback Thread')}
      </Button>
    )
  }
  // While a start is pending, loading shows a spinner and blocks further clicks, so a second
  // thread is not begun by a double click.
  return (
    <AppTooltip label={t('New Thread')}>
      <ActionIcon
        size={32}
        radius="xl"
        aria-label={t('New Thread')}
        loading={thread.pending}
        data-testid={TestId.chat.newThread}
        onClick={thread.start}
      >
        <IconMessagePlus size={18} />
      </ActionIcon>
    </AppTooltip>
  )
}

/** What has no room of its own on a small screen. */
function ConversationSettingsMenu({ thread }: { thread: UndoableThreadStart }) {
  // Here disabled does what loading does on the wide button. Both shapes can carry the same test
  // id because only one of them is drawn at a time. With flip off, the menu stays above its button
  // even where there is little room.
  const t = useTranslate()
  return (
    <Menu position="top-start" middlewares={{ flip: false }} transitionProps={{ transition: 'pop', duration: 200 }}>
      <Menu.Target>
        <ActionIcon size={32} radius="xl" aria-label={t('Conversation Settings')}>
          <IconSettings size={22} />
        </ActionIcon>
      </Menu.Target>
      <Menu.Dropdown>
        <Menu.Item
          leftSection={<IconMessagePlus size={16} />}
          disabled={thread.pending}
          data-testid={TestId.chat.newThread}
          onClick={thread.start}
        >
          {t('New Thread')}
        </Menu.Item>
      </Menu.Dropdown>
    </Menu>
  )
}
