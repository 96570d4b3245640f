/*
 * Shows the controls of a chat in one of two layouts: single buttons, or one menu on a small
 * screen. Neither keeps state about threads; whether a start is pending or can be rolled back
 * comes in through `thread`, so a change of layout loses nothing. In both, the session's mode
 * decides whether a new thread is offered, while the settings don't depend on it.
 */
import { ActionIcon, Button, Menu } from '@mantine/core'
import { IconArrowBackUp, IconMessagePlus, IconSettings } from '@tabler/icons-react'
import { isActionAvailableInMode, type SessionMode } from '../../../../engine/actions/session-mode'
import { useTranslate } from '../../../../locales/translate'
import { NEW_SESSION } from '../../../../platform/ui-state/ui-store'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { useIsSmallScreen } from '../../../render/theme/screen-size'
import { TestId } from '../../../test-ids'
import { openChatSettings } from '../../message/message-actions/open-chat-settings'
import { runAction } from '../../message/message-actions/run-action'
import type { UndoableThreadStart } from './use-undoable-thread-start'

interface ConversationControlsProps {
  sessionId: string
  sessionMode: SessionMode
  thread: UndoableThreadStart
}

/** What the message box offers for the whole chat, as soon as there is one: a new thread, and its settings. */
export function ConversationControls(props: ConversationControlsProps) {
  // Called before the early return, since hooks must run in the same order at each rendering.
  const isSmall = useIsSmallScreen()
  if (props.sessionId === NEW_SESSION) return null
  if (isSmall) return <ConversationSettingsMenu {...props} />
  return (
    <>
      {isActionAvailableInMode('create-thread', props.sessionMode) && <ThreadButton {...props.thread} />}
      <SettingsButton {...props} />
    </>
  )
}

/**
 * One place for two buttons: as long as a start can be rolled back, the way back stands where the
 * start was. `canRollback` is asked first, so `pending` shows only on the button that starts.
 */
function ThreadButton({ canRollback, pending, start, rollback }: UndoableThreadStart) {
  const t = useTranslate()
  if (canRollback) {
    return (
      <Button
        size="compact-sm"
        variant="light"
        radius="xl"
        leftSection={<IconArrowBackUp size={16} />}
        data-testid={TestId.chat.rollbackThread}
        onClick={rollback}
      >
        {t('Rollback Thread')}
      </Button>
    )
  }
  // While a start is pending the button shows a loader and takes no clicks, which keeps a second
  // click from starting another thread.
  return (
    <AppTooltip label={t('New Thread')}>
      <ActionIcon
        size={32}
        radius="xl"
        aria-label={t('New Thread')}
        loading={pending}
        data-testid={TestId.chat.newThread}
        onClick={start}
      >
        <IconMessagePlus size={18} />
      </ActionIcon>
    </AppTooltip>
  )
}

/**
 * Takes all the props, so that the parent can simply spread them, but reads only the id of the
 * session.
 */
function SettingsButton({ sessionId }: ConversationControlsProps) {
  const t = useTranslate()
  return (
    <AppTooltip label={t('Conversation Settings')}>
      <ActionIcon
        size={32}
        radius="xl"
        aria-label={t('Conversation Settings')}
        data-testid={TestId.chat.sessionSettings}
        onClick={runAction(() => openChatSettings(sessionId))}
      >
        <IconSettings size={18} />
      </ActionIcon>
    </AppTooltip>
  )
}

/** On a small screen both share one button. */
function ConversationSettingsMenu({ sessionId, sessionMode, thread }: ConversationControlsProps) {
  const t = useTranslate()
  // With flipping off, the menu stays above its button even where room is short. Its items carry
  // the same test ids as the buttons of the wide layout, which doesn't clash because the two
  // layouts are never rendered together.
  return (
    <Menu position="top-start" middlewares={{ flip: false }}>
      <Menu.Target>
        <ActionIcon size={32} radius="xl" aria-label={t('Conversation Settings')}>
          <IconSettings size={22} />
        </ActionIcon>
      </Menu.Target>
      <Menu.Dropdown>
        {isActionAvailableInMode('create-thread', sessionMode) && (
          <Menu.Item
            leftSection={<IconMessagePlus size={16} />}
            disabled={thread.pending}
            data-testid={TestId.chat.newThread}
            onClick={thread.start}
          >
            {t('New Thread')}
          </Menu.Item>
        )}
        <Menu.Item
          leftSection={<IconSettings size={16} />}
          data-testid={TestId.chat.sessionSettings}
          onClick={runAction(() => openChatSettings(sessionId))}
        >
          {t('Conversation Settings')}
        </Menu.Item>
      </Menu.Dropdown>
    </Menu>
  )
}
