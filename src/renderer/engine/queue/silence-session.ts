import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { isSessionGenerating } from '../actions/session-activity'
import { stopAllMessageGenerations } from '../replies/stop/stop-replies'
import { sessionStopOperationKey } from '../running/stop-operations'
import { getQueuePausedReason, pauseQueue } from './message-queue'

const log = getLogger('session-list')

/**
 * For a chat that leaves the list: nothing of it may go on unseen. Its replies end as if people had stopped them, and the
 * messages that wait stay where they are.
 */
export function silenceSession(sessionId: string): void {
  if (!getQueuePausedReason(sessionId)) pauseQueue(sessionId, 'stopped')
  const { generationRuntime } = rendererApplication
  const isBeingPrepared = generationRuntime.waitForGenerationPreparationLeases(sessionId)
  if (!isBeingPrepared && !isSessionGenerating(sessionId)) return
  generationRuntime.stops
    .startGenerationStop(sessionStopOperationKey(sessionId), () => stopAllMessageGenerations(sessionId))
    .catch(error => log.error('The replies of an archived chat could not be stopped:', error))
}
