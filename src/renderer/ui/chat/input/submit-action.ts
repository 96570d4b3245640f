// What becomes of a draft when it is sent, and what the button beside it does meanwhile.
import type { SessionType } from '../../../../shared/session/session'
import { MAX_QUEUED_MESSAGES } from '../../../engine/queue/message-queue'

/** "queue-resume" puts the draft behind the messages that already wait, and lets them go on. */
export type SubmitAction = 'send' | 'queue' | 'queue-resume' | 'block'
export type SendButtonMode = 'send' | 'queue' | 'stop'

interface Situation {
  generating: boolean
  sessionType: SessionType
  queueLength: number
  queueEnabled: boolean
  hasModel: boolean
}

export function resolveSubmitAction(
  situation: Situation & { needGenerating: boolean; blockedForOtherReasons: boolean },
): SubmitAction {
  const { generating, needGenerating, queueLength, queueEnabled } = situation
  if (situation.sessionType === 'picture' || situation.blockedForOtherReasons || !situation.hasModel) return 'block'
  if (generating) return needGenerating && queueEnabled ? 'queue' : 'block'
  return needGenerating && queueLength > 0 ? 'queue-resume' : 'send'
}

export function resolveSendButtonMode(
  situation: Situation & { isEmpty: boolean; sendDisabled: boolean },
): SendButtonMode {
  if (!situation.generating) return 'send'
  const { sessionType, queueLength, queueEnabled, hasModel, isEmpty, sendDisabled } = situation
  const canQueue = queueEnabled && !isEmpty && !sendDisabled && queueLength < MAX_QUEUED_MESSAGES
  return canQueue && sessionType !== 'picture' && hasModel ? 'queue' : 'stop'
}
