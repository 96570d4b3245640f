// The stop buttons: of a chat, and of one reply while several are being written.
import { useCallback, useSyncExternalStore } from 'react'
import { rendererApplication } from '../../../platform/application'
import { messageStopOperationKey, type ReplyStopStatus, sessionStopOperationKey } from '../../running/stop-operations'
import { stopAllMessageGenerations, stopMessageGeneration } from './stop-replies'

export interface StopOperation {
  status: ReplyStopStatus
  /** Starts the stop, or joins the one that runs; false when there is nothing to stop. */
  requestStop: () => boolean
  /** Resolves when the replies are finished in storage. */
  stopAndWait: () => Promise<void>
}

/** Without a key there is nothing to stop. The functions stay the same as long as the key and the stop do. */
export function useStopOperation(key: string | undefined, stop: () => unknown): StopOperation {
  const status = useSyncExternalStore(subscribe, () => getStops().getGenerationStopStatus(key))
  const stopAndWait = useCallback(async () => {
    if (key !== undefined) await getStops().startGenerationStop(key, stop)
  }, [key, stop])
  const requestStop = useCallback(() => {
    stopAndWait().catch(() => {}) // The status tells of the failure.
    return key !== undefined
  }, [key, stopAndWait])
  return { status, stopAndWait, requestStop }
}

export function useGenerationStop(
  sessionId: string | undefined,
  stopAll: (sessionId: string) => unknown = stopAllMessageGenerations,
): StopOperation {
  const stop = useCallback(() => sessionId && stopAll(sessionId), [sessionId, stopAll])
  return useStopOperation(sessionId && sessionStopOperationKey(sessionId), stop)
}

export function useMessageGenerationStop(
  sessionId: string | undefined,
  messageId: string,
  stopOne: (sessionId: string, messageId: string) => unknown = stopMessageGeneration,
): StopOperation {
  const key = sessionId && messageStopOperationKey(sessionId, messageId)
  const stop = useCallback(() => sessionId && stopOne(sessionId, messageId), [sessionId, messageId, stopOne])
  return useStopOperation(key, stop)
}

const getStops = () => rendererApplication.generationRuntime.stops
const subscribe = (changed: () => void) => rendererApplication.generationRuntime.subscribe(changed)
