/*
 * Builds the two lists of actions for a message: the buttons of its bar and the further entries of
 * its menu. The role, the session mode and the model decide which of them are there. The bar's
 * clicks go through runAction, so a failure ends in a log entry and a toast, while the work itself
 * is done by the imported operations.
 */
import {
  IconArrowDown,
  IconCopy,
  IconFlag,
  IconPencil,
  IconQuoteFilled,
  IconReload,
  IconTrash,
  type TablerIcon,
} from '@tabler/icons-react'
import { useMemo } from 'react'
import type { Message } from '../../../../../shared/session/message'
import { isActionAvailableInMode, type SessionMode } from '../../../../engine/actions/session-mode'
import { generateMore } from '../../../../engine/sending/regenerate'
import { useTranslate } from '../../../../locales/translate'
import type { ActionMenuItem } from '../../../render/components/action-menu/action-menu-items'
import { TestId } from '../../../test-ids'
import { isDeletionQuestioned } from '../prompt-cache/confirm-cache-break'
import { editMessage } from './edit-message'
import { copyMessage, deleteMessage, quoteMessage, reportMessage, retryReply } from './message-operations'
import { runAction } from './run-action'

export interface MessageAction {
  text: string
  icon: TablerIcon
  onClick(): void
  barTestId: string
  menuTestId: string
  /** Has to wait for replies that are being written. */
  isExclusive?: boolean
}

/** What stands in a message's bar, and what its menu adds. */
export function useMessageActions(sessionId: string, msg: Message, sessionMode: SessionMode, isMenuOpen: boolean) {
  const t = useTranslate()
  // The lists stay the same objects until one of the dependencies changes. The handlers hold on to
  // msg, so it has to be among them, or a click would act on an outdated message.
  return useMemo(() => {
    const { message: ids } = TestId
    const bar: MessageAction[] = []
    if (msg.role === 'assistant') {
      bar.push({
        text: t('Reply Again'),
        icon: IconReload,
        onClick: runAction(() => retryReply(sessionId, msg)),
        barTestId: ids.actionBarRetry,
        menuTestId: ids.actionMenuRetry,
        isExclusive: true,
      })
    } else if (isActionAvailableInMode('reply-below', sessionMode)) {
      // Messages of the other roles get this in place of "Reply Again", and nothing at all where
      // the mode lacks it. It isn't marked as exclusive.
      bar.push({
        text: t('Reply Again Below'),
        icon: IconArrowDown,
        onClick: runAction(() => generateMore(sessionId, msg.id)),
        barTestId: ids.actionBarRetryBelow,
        menuTestId: ids.actionMenuRetryBelow,
      })
    }
    // Replies of the hosted service stay as they came.
    if (!msg.model?.startsWith('Parlane-AI')) {
      // A message without a model, too, passes the check and can be edited.
      bar.push({
        text: t('Edit'),
        icon: IconPencil,
        onClick: runAction(() => editMessage(sessionId, msg, sessionMode)),
        barTestId: ids.actionBarEdit,
        menuTestId: ids.actionMenuEdit,
      })
    }
    bar.push({
      text: t('Copy'),
      icon: IconCopy,
      onClick: runAction(() => copyMessage(msg)),
      barTestId: ids.actionBarCopy,
      menuTestId: ids.actionMenuCopy,
    })

    // Deleting asks for a second press unless deleteMessage will put its own question. isMenuOpen
    // is tested first, so that a closed menu never costs the look at the chat; opening it changes
    // a dependency and has the answer worked out then.
    const menu: ActionMenuItem[] = [
      { text: t('Quote'), icon: IconQuoteFilled, onClick: () => quoteMessage(msg), testId: ids.actionQuote },
      { divider: true },
      ...(msg.role === 'assistant' ? [{ text: t('report'), icon: IconFlag, onClick: () => reportMessage(msg) }] : []),
      {
        text: t('delete'),
        icon: IconTrash,
        color: 'parlane-error',
        // One question is enough. Which it is takes a look at the whole chat.
        doubleCheck: !(isMenuOpen && isDeletionQuestioned(sessionId, msg.id)),
        onClick: () => deleteMessage(sessionId, msg),
        testId: ids.actionDelete,
        confirmTestId: ids.actionDeleteConfirm,
        confirmPanelTestId: ids.deleteConfirmation,
      },
    ]
    return { bar, menu }
  }, [sessionId, msg, sessionMode, isMenuOpen, t])
}
