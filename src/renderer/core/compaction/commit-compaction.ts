import type { Message } from '../../../shared/session/message'
import type { CompactionPoint, Session } from '../../../shared/session/session'
import { findMessagePlace, findMessageSourceThread, patchMessageList } from '../session/lookup'
import { insertMessageAt } from '../session/message-list'

/**
 * The chat with the summary right behind the last message that it covers, before older summaries, and the point in
 * the thread that the conversation belongs to. Null when that message is gone.
 */
export function buildCompactionCommitPatch(session: Session, summary: Message, point: CompactionPoint): Session | null {
  const boundary = findMessagePlace(session, point.boundaryMessageId)
  if (!boundary) return null
  const messages = insertMessageAt(boundary.list, boundary.index + 1, summary)
  const withPoint = addCompactionPoint(session, point)
  return { ...withPoint, ...patchMessageList(withPoint, boundary.place, messages) }
}

function addCompactionPoint(session: Session, point: CompactionPoint): Session {
  const owner = findMessageSourceThread(session, point.boundaryMessageId)
  if (!owner) return { ...session, compactionPoints: [...(session.compactionPoints ?? []), point] }
  const threads = session.threads?.map(thread =>
    thread === owner ? { ...thread, compactionPoints: [...(thread.compactionPoints ?? []), point] } : thread,
  )
  return { ...session, threads }
}
