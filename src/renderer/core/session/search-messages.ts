import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { getMessageText, visibleContentParts } from './message-text'

/** Makes a text match itself in a search pattern. */
export function escapeSearchInput(text: string): string {
  return text.replace(/[-[\]{}()*+?.,\\^$|#\s]/g, '\\$&')
}

/**
 * What the JSON text of every chat holds in which the words are found, and that of few others. Nothing for words that are
 * found without standing there: those of the sign for a picture, and those that go on in the next line.
 */
export function createRecordPattern(words: string): RegExp | undefined {
  if (words.includes('\n') || '[image]'.includes(words.toLowerCase())) return undefined
  return new RegExp(escapeSearchInput(JSON.stringify(words).slice(1, -1)), 'i')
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
