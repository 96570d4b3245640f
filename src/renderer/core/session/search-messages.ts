import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { getMessageText, visibleContentParts } from './message-text'

/** Makes a text match itself in a search pattern. */
export function escapeSearchInput(text: string): string {
  return text.replace(/[-[\]{}()*+?.,\\^$|#\s]/g, '\\$&')
}

/** Newest first: the current thread, then the archived ones. Branches that are not shown are left out. */
export function searchSessionMessages(session: Session, query: string): Message[] {
  const pattern = new RegExp(escapeSearchInput(query), 'i')
  const lists = [...(session.threads ?? []).map(thread => thread.messages), session.messages]
  return lists
    .flat()
    .filter(({ contentParts }) => pattern.test(getMessageText({ contentParts: visibleContentParts(contentParts) })))
    .reverse()
}
