import { IconDotsVertical } from '@tabler/icons-react'
import { useState } from 'react'
import type { Message } from '../../../../../shared/session/message'
import { isGenerationLocked, type SessionLockState } from '../../../../core/session/lock-state'
import type { SessionMode } from '../../../../engine/actions/session-mode'
import { getSessionLockNotice } from '../../../../engine/conversation/action-gate'
import { useTranslate } from '../../../../locales/translate'
import { ActionMenu } from '../../../render/components/action-menu/action-menu'
import { useIsSmallScreen } from '../../../render/theme/screen-size'
import { TestId } from '../../../test-ids'
import './message-actions.css'
import { MessageActionIcon } from './message-action-icon'
import { useMessageActions } from './use-message-actions'

interface MessageActionsProps {
  sessionId: string
  msg: Message
  sessionLocks: SessionLockState
  sessionMode: SessionMode
  /** Also while the pointer is elsewhere. */
  alwaysVisible: boolean
}

/** What can be done with a message: the usual in a bar below it, the rest in a menu. */
export function MessageActions({ sessionId, msg, sessionLocks, sessionMode, alwaysVisible }: MessageActionsProps) {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const [isMenuOpen, setMenuOpen] = useState(false)
  const { bar, menu } = useMessageActions(sessionId, msg, sessionMode, isMenuOpen)
  const isLocked = isGenerationLocked(sessionLocks)

  // Fingers reach a list more easily than a row of icons. It closes at once, not when the editor or the reply is done.
  const barInMenu = bar.map(({ text, icon, onClick, menuTestId: testId }) => ({
    ...{ text, icon, testId },
    onClick: () => void onClick(),
  }))
  return (
    <div
      data-testid={TestId.message.actionBar}
      className="message-action-bar"
      data-on-demand={!(alwaysVisible || isMenuOpen) || undefined}
    >
      {bar.map(({ text, icon, onClick, barTestId, isExclusive = false }) => (
        <MessageActionIcon
          key={barTestId}
          icon={icon}
          tooltip={isExclusive && isLocked ? getSessionLockNotice('generating', t) : text}
          // On a small screen nobody sees why: there a press says it.
          disabled={isExclusive && isLocked && !isSmall}
          testId={barTestId}
          onClick={onClick}
        />
      ))}
      <ActionMenu
        items={isSmall ? [...barInMenu, ...menu] : menu}
        opened={isMenuOpen}
        onChange={setMenuOpen}
        contentTestId={TestId.message.actionMenu}
      >
        <MessageActionIcon icon={IconDotsVertical} tooltip={t('More')} testId={TestId.message.actionMore} />
      </ActionMenu>
    </div>
  )
}
