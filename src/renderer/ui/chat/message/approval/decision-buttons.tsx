/*
 * Draws the buttons that answer one waiting request: stop or continue at the limit of tool calls,
 * deny or approve for an approval. The buttons share one decision object, so an action pending
 * there holds back the others as well. They only pass on the chosen action with its click event;
 * what comes of it lies with the functions of that object.
 */
import { Button, Loader, Menu } from '@mantine/core'
import { IconCheck, IconChevronDown } from '@tabler/icons-react'
import type { ReactNode } from 'react'
import type { PendingPauseInteraction } from '../../../../core/pauses/pending-interactions'
import { useTranslate } from '../../../../locales/translate'
import { TestId } from '../../../test-ids'
import { getImageGenerationApproval } from '../tool-calls/describe-pause'
import type { PauseAction } from './pause-interactions'
import type { PauseDecision } from './use-pause-decision'

interface DecisionButtonsProps {
  interaction: PendingPauseInteraction
  decision: PauseDecision
}

export function DecisionButtons({ interaction, decision }: DecisionButtonsProps) {
  const t = useTranslate()
  // Settled first, since the code below reads pauseReason, which this kind of interaction doesn't
  // offer.
  if (interaction.kind === 'tool_call_limit') {
    return (
      <div className="flex gap-2">
        <ActionButton action="stop" testId={TestId.toolCall.deny} decision={decision}>
          {t('Stop')}
        </ActionButton>
        <Button.Group>
          <ActionButton action="continue" testId={TestId.toolCall.continue} decision={decision}>
            {t('Continue')}
          </ActionButton>
          <ContinueMenu decision={decision} />
        </Button.Group>
      </div>
    )
  }
  // It changes the words only: an image request is answered with the same deny and approve
  // actions.
  const isForImages = getImageGenerationApproval(interaction.pauseReason) !== undefined
  return (
    <div className="flex flex-wrap justify-end gap-2">
      <ActionButton action="deny" testId={TestId.toolCall.deny} decision={decision}>
        {isForImages ? t('Cancel') : t('Deny')}
      </ActionButton>
      <ActionButton
        action="approve"
        testId={TestId.toolCall.approve}
        decision={decision}
        icon={<IconCheck size={16} />}
      >
        {isForImages ? t('Approve and generate') : t('Approve')}
      </ActionButton>
    </div>
  )
}

interface ActionButtonProps {
  action: PauseAction
  testId: string
  decision: PauseDecision
  /**
   * Gives way to the loader while this button's action is pending.
   */
  icon?: ReactNode
  children: string
}

/** It keeps the focus while it waits, so that the keyboard goes on where it was. */
function ActionButton({ action, testId, decision: { pending, decide }, icon, children }: ActionButtonProps) {
  // With 'approve' pending, that button gets the loader and aria-busy, and the deny button gets
  // data-disabled. Neither gets the native disabled attribute, which would cost the button its
  // focus. So a click can still reach decide while an action is pending.
  const isPending = pending === action
  return (
    <Button
      variant={action === 'approve' || action === 'continue' ? 'filled' : 'default'}
      leftSection={isPending ? <Loader size={14} color="currentColor" /> : icon}
      data-testid={testId}
      data-disabled={(pending && !isPending) || undefined}
      aria-disabled={pending !== undefined}
      aria-busy={isPending}
      onClick={event => decide(action, event)}
    >
      {children}
    </Button>
  )
}

/**
 * Continues and switches off the pause in one step, for this chat or for all. Its button takes the
 * native disabled attribute, so the menu can't be opened while an action is pending.
 */
function ContinueMenu({ decision: { pending, continueWithoutPauses } }: { decision: PauseDecision }) {
  const t = useTranslate()
  return (
    <Menu position="top-end">
      <Menu.Target>
        <Button
          px={8}
          className="border-s border-s-on-brand/30"
          aria-label={t('More continue options')}
          data-testid={TestId.toolCall.dontAskAgain}
          disabled={pending !== undefined}
        >
          <IconChevronDown size={16} />
        </Button>
      </Menu.Target>
      <Menu.Dropdown maw="calc(100vw - 1rem)">
        <Menu.Item
          data-testid={TestId.toolCall.dontAskAgainSession}
          onClick={event => continueWithoutPauses('session', event)}
        >
          {t("Continue, and don't pause this chat again")}
        </Menu.Item>
        <Menu.Item
          data-testid={TestId.toolCall.dontAskAgainGlobal}
          onClick={event => continueWithoutPauses('global', event)}
        >
          {t("Continue, and don't pause any chat again")}
        </Menu.Item>
      </Menu.Dropdown>
    </Menu>
  )
}
