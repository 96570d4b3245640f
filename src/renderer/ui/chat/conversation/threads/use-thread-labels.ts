import { useMemo } from 'react'
import type { Session, ThreadHistoryItem } from '../../../../../shared/session/session'
import { type CurrentThreadTarget, getCurrentThreadTarget } from '../../../../core/session/current-thread'
import { getCurrentThreadHistoryHash } from '../../../../core/session/threads'
import { isThreadHistoryAvailable, type SessionMode } from '../../../../engine/actions/session-mode'
import { useLanguage } from '../../../../platform/settings/current-settings'

interface ThreadLabels {
  /** By the first message of each thread. */
  labels: Readonly<Record<string, ThreadHistoryItem>>
  target: CurrentThreadTarget
}

/** The same objects while a reply is being written, so that no label is drawn again. */
export function useThreadLabels(session: Session, mode: SessionMode): ThreadLabels {
  const { id, threads, threadName } = session
  const [first] = session.messages
  const language = useLanguage()
  return useMemo(() => {
    // A label tells nothing of the messages that follow.
    const beginning = { id, threads, threadName, messages: first ? [first] : [], name: '' }
    return {
      labels: isThreadHistoryAvailable(beginning, mode) ? getCurrentThreadHistoryHash(beginning, language) : {},
      target: getCurrentThreadTarget(beginning),
    }
  }, [id, threads, threadName, first, mode, language])
}
