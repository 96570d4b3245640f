/*
 * Draws the one button that sends, queues or stops, depending on the mode it is given. It keeps no
 * state: the caller decides on the mode and handles the click, while the stop status, the held
 * message and the number of replies shape the label, the icon and whether it can be pressed.
 */
import { ActionIcon, Loader } from '@mantine/core'
import { IconArrowUp, IconPlayerStopFilled } from '@tabler/icons-react'
import type { ReplyStopStatus } from '../../../engine/running/stop-operations'
import { useTranslate } from '../../../locales/translate'
import { AppTooltip } from '../../render/components/app-tooltip'
import { TestId } from '../../test-ids'
import type { SendButtonMode } from './submit-action'

interface SendButtonProps {
  mode: SendButtonMode
  /** Nothing to send, or something that sending has to wait for. */
  disabled: boolean
  /** People have sent, and the message goes out once its files are ready. */
  isHeld: boolean
  stopStatus: ReplyStopStatus
  /** Replies that a stop would end. */
  replyCount: number
  onClick: () => void
}

/**
 * One id for each mode, so a test that finds the button also knows what it would do.
 */
const testIds: Record<SendButtonMode, string> = {
  send: TestId.chat.send,
  stop: TestId.chat.stop,
  queue: TestId.chat.queuedMessageEnqueue,
}

/**
 * A disabled or held draft counts only outside the stop mode, so an empty field can't keep people
 * from stopping a reply. A stop already under way blocks the button in each mode.
 */
export function SendButton({ mode, disabled, isHeld, stopStatus, replyCount, onClick }: SendButtonProps) {
  const t = useTranslate()
  // The stop status comes before the mode, so a failed stop offers a retry. Otherwise, in stop
  // mode, 1 reply gives the plain label and 3 give the one with the number.
  const label = (() => {
    if (stopStatus === 'stopping') return t('Stopping...')
    if (stopStatus === 'failed') return t('Retry stopping')
    if (mode === 'queue') return t('Will send after the current response finishes')
    if (mode === 'send') return t('Send')
    return replyCount > 1 ? t('Stop all {{n}} replies', { n: replyCount }) : t('Stop')
  })()
  return (
    <AppTooltip label={label} disabled={mode === 'send'}>
      <ActionIcon
        size={36}
        radius="xl"
        variant="filled"
        color="parlane-brand"
        className="shrink-0"
        aria-label={label}
        data-testid={testIds[mode]}
        aria-busy={(mode !== 'stop' && isHeld) || undefined}
        disabled={stopStatus === 'stopping' || (mode !== 'stop' && (disabled || isHeld))}
        onClick={onClick}
      >
        {mode === 'stop' ? (
          stopStatus === 'stopping' ? (
            <Loader size={16} color="currentColor" />
          ) : (
            <IconPlayerStopFilled size={16} />
          )
        ) : isHeld ? (
          <Loader size={16} color="currentColor" />
        ) : (
          <IconArrowUp size={20} stroke={2.25} />
        )}
      </ActionIcon>
    </AppTooltip>
  )
}
