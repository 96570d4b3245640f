import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { showMessage } from './forks'
import { findMessagePlace, patchMessageList } from './lookup'
import { insertMessageAt } from './message-list'
import { forkTailStartIndex } from './reachable-messages'
import { MessageAnchorNotFoundError, requireSession } from './session-errors'

export interface MessageInsertOptions {
  /** Fail rather than add the message to the end when the anchor is gone. */
  requireAnchor?: boolean
  /** Show the branch that holds the anchor first, should it be another one. */
  showAnchor?: boolean
}

/**
 * Puts a message behind its anchor and the anchor's summaries, in the main list or the anchor's thread, or else at the
 * end of the main list. A message that is already there is not added again.
 */
export function applyMessageInsert(
  session: Session | null | undefined,
  sessionId: string,
  message: Message,
  anchorId?: string,
  { requireAnchor = false, showAnchor = false }: MessageInsertOptions = {},
): Session {
  const stored = requireSession(session, sessionId)
  const current = anchorId && showAnchor ? showMessage(stored, anchorId) : stored
  const anchor = anchorId ? findMessagePlace(current, anchorId) : null
  if (anchor && anchor.place.kind !== 'branch') {
    const messages = insertMessageAt(anchor.list, forkTailStartIndex(anchor.list, anchor.index), message)
    return messages === anchor.list ? current : { ...current, ...patchMessageList(current, anchor.place, messages) }
  }
  if (anchorId && requireAnchor) {
    const present = findMessagePlace(current, message.id)
    if (present && present.place.kind !== 'branch') return current
    throw new MessageAnchorNotFoundError(sessionId, anchorId)
  }
  const messages = insertMessageAt(current.messages, current.messages.length, message)
  return messages === current.messages ? current : { ...current, messages }
}
