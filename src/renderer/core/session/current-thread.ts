// The current thread has no id of its own, so work that takes a while remembers it by these three.
import type { Session } from '../../../shared/session/session'

export interface CurrentThreadTarget {
  sessionId: string
  firstMessageId: string | undefined
  lastArchivedThreadId: string | undefined
}

export function getCurrentThreadTarget(session: Session): CurrentThreadTarget {
  return {
    sessionId: session.id,
    firstMessageId: session.messages[0]?.id,
    lastArchivedThreadId: session.threads?.at(-1)?.id,
  }
}

export function matchesCurrentThread(session: Session, target: CurrentThreadTarget): boolean {
  const current = getCurrentThreadTarget(session)
  return (
    current.sessionId === target.sessionId &&
    current.firstMessageId === target.firstMessageId &&
    current.lastArchivedThreadId === target.lastArchivedThreadId
  )
}
