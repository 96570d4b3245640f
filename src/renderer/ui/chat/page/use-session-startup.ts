// Ties the loading of a chat to the record of those that have stopped the page.
import { useCallback, useEffect, useSyncExternalStore } from 'react'
import { sessionStartupRecovery } from '../../../platform/ui-state/session-startup-recovery'

/** The chat to load now; null while people have to decide whether it is tried again. */
export function useSessionStartupLoadTarget(sessionId: string): string | null {
  useEffect(() => () => void sessionStartupRecovery.leave(sessionId), [sessionId])
  const getLoadTarget = useCallback(() => sessionStartupRecovery.getLoadTarget(sessionId), [sessionId])
  return useSyncExternalStore(sessionStartupRecovery.subscribe, getLoadTarget)
}

/** For as long as the chat is being loaded, a page that stops is taken for its fault. */
export function useSessionStartupGuard(sessionId: string, isDone: boolean): void {
  useEffect(() => {
    sessionStartupRecovery.begin(sessionId)
    return () => sessionStartupRecovery.abandon(sessionId)
  }, [sessionId])
  useEffect(() => {
    if (isDone) sessionStartupRecovery.settle(sessionId)
  }, [sessionId, isDone])
}

export function useSessionStartupQueryFailure(sessionId: string, hasFailed: boolean): void {
  useEffect(() => {
    if (hasFailed) sessionStartupRecovery.fail(sessionId)
  }, [sessionId, hasFailed])
}
