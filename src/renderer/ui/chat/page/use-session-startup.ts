// Ties the loading of a chat to the record of those that have stopped the page.
import { useCallback, useEffect, useSyncExternalStore } from 'react'
import { getActionableError } from '../../../core/session/session-errors'
import { StorageFailure } from '../../../platform/databases/storage-errors'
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

/** A chat that can't be read counts as failed. Where the disk is to blame it does not, and that failure is returned. */
export function useSessionStartupQueryFailure(sessionId: string, error: unknown): StorageFailure | undefined {
  const reason = getActionableError(error)
  const failure = reason instanceof StorageFailure ? reason : undefined
  const isOfDisk = failure !== undefined
  const hasFailed = Boolean(error)
  useEffect(() => {
    if (!hasFailed) return
    if (isOfDisk) sessionStartupRecovery.abandon(sessionId)
    else sessionStartupRecovery.fail(sessionId)
  }, [sessionId, hasFailed, isOfDisk])
  return failure
}
