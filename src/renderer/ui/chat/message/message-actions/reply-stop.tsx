/*
 * Draws a stop button inside a single reply. The status of the stop operation and the offer worked
 * out from the message and the session's locks decide together whether it is there; after that the
 * status alone picks icon, label and colour. A press calls requestStop, and its progress comes
 * back through the same hook as a new status.
 */
import { IconLoader2, IconPlayerStopFilled } from '@tabler/icons-react'
import type { Message } from '../../../../../shared/session/message'
import type { SessionType } from '../../../../../shared/session/session'
import { isCancellableGeneratingAssistantMessage } from '../../../../core/session/generation-control'
import { type SessionLockState, shouldShowConcurrentReplyStop } from '../../../../core/session/lock-state'
import { useMessageGenerationStop } from '../../../../engine/replies/stop/use-stop-operation'
import { useTranslate } from '../../../../locales/translate'
import { rendererApplication } from '../../../../platform/application'
import './message-actions.css'
import { MessageActionIcon } from './message-action-icon'

interface ReplyStopProps {
  sessionId: string
  msg: Message
  sessionType: SessionType
  sessionLocks: SessionLockState
}

/** Stops one reply while others go on. Alone, a reply is stopped at the input box. */
export function ReplyStop({ sessionId, msg, sessionType, sessionLocks }: ReplyStopProps) {
  const t = useTranslate()
  const { status, requestStop } = useMessageGenerationStop(sessionId, msg.id)
  const isActive = rendererApplication.generationHooks.useIsActive(sessionId, msg.id)
  const isOffered = shouldShowConcurrentReplyStop({
    allowStop: true,
    cancellable: isCancellableGeneratingAssistantMessage(msg, isActive),
    generatingReplyCount: sessionLocks.generatingReplyCount,
    sessionType,
  })
  // A stop that is under way or has failed keeps its button even when it is no longer offered;
  // otherwise the failure and the way to try again would vanish. The return stands after the
  // hooks, since React needs them called in the same order at each render.
  if (status === 'idle' && !isOffered) return null

  // The keys are the values of status, so a new status needs a label here too.
  const labels = {
    idle: t('Stop generating this reply'),
    stopping: t('Stopping this reply...'),
    failed: t('Retry stopping this reply'),
  }
  const isStopping = status === 'stopping'
  return (
    <div className="message-reply-stop">
      {status === 'failed' && <span className="text-xs text-tint-error">{t('Stop failed')}</span>}
      <MessageActionIcon
        icon={isStopping ? IconLoader2 : IconPlayerStopFilled}
        iconClassName={isStopping ? 'animate-spin' : 'text-tint-error'}
        tooltip={labels[status]}
        disabled={isStopping}
        onClick={requestStop}
      />
    </div>
  )
}
