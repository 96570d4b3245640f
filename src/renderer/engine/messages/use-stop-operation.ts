// The stop buttons: of a chat, and of one reply while several are being written.
import { useSyncExternalStore } from 'react'
import {
  type GenerationStopStatus,
  getGenerationStopStatus,
  messageStopOperationKey,
  sessionStopOperationKey,
  startGenerationStop,
  subscribeGenerationStopOperations,
} from '../../platform/generation-stop/stop-operations'
import { stopAllMessageGenerations, stopMessageGeneration } from './stop-replies'

export interface StopOperation {
  status: GenerationStopStatus
  /** Starts the stop, or joins the one that runs; false when there is nothing to stop. */
  requestStop: () => boolean
  /** Resolves when the replies are finished in storage. */
  stopAndWait: () => Promise<void>
}

/** Without a key there is nothing to stop. */
export function useStopOperation(key: string | undefined, stop: () => unknown): StopOperation {
  const status = useSyncExternalStore(subscribeGenerationStopOperations, () => getGenerationStopStatus(key))
  const stopAndWait = async () => {
    if (key !== undefined) await startGenerationStop(key, stop)
  }
  return {
    status,
    stopAndWait,
    requestStop: () => {
      stopAndWait().catch(() => {}) // The status tells of the failure.
      return key !== undefined
    },
  }
}

export function useGenerationStop(
  sessionId: string | undefined,
  stopAll: (sessionId: string) => unknown = stopAllMessageGenerations,
): StopOperation {
  return useStopOperation(sessionId && sessionStopOperationKey(sessionId), () => sessionId && stopAll(sessionId))
}

export function useMessageGenerationStop(
  sessionId: string | undefined,
  messageId: string,
  stopOne: (sessionId: string, messageId: string) => unknown = stopMessageGeneration,
): StopOperation {
  const key = sessionId && messageStopOperationKey(sessionId, messageId)
  return useStopOperation(key, () => sessionId && stopOne(sessionId, messageId))
}
