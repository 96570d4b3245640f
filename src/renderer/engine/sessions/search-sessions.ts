import type { Session } from '../../../shared/session/session'
import { describeError } from '../../core/session/describe-error'
import { searchSessionMessages } from '../../core/session/search-messages'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'

const SEARCH_PAGE_SIZE = 30
/** In messages. The page of the list in which it is reached is still searched to its end. */
const SEARCH_RESULT_LIMIT = 50

const log = getLogger('search')

/**
 * Finds messages in one chat, or in all that are not archived. `onResults` gets the chats in the order of the list as
 * they are found, each with nothing but its matching messages.
 */
export async function searchSessions(
  query: string,
  sessionId: string | undefined,
  onResults: (sessions: Session[]) => void,
): Promise<void> {
  if (sessionId !== undefined) {
    const found = await searchSession(query, sessionId)
    if (found) onResults([found])
    return
  }
  let count = 0
  for (let cursor: number | null = 0; cursor !== null && count < SEARCH_RESULT_LIMIT; ) {
    const page = await rendererApplication.sessions.listSessionsMetaPage(cursor, SEARCH_PAGE_SIZE)
    const found = (await Promise.all(page.items.map(({ id }) => searchSession(query, id)))).filter(
      item => item !== null,
    )
    if (found.length > 0) onResults(found)
    count += found.reduce((sum, { messages }) => sum + messages.length, 0)
    cursor = page.nextCursor
    await new Promise(resolve => setTimeout(resolve)) // People go on typing.
  }
}

/** Null when there is nothing; a chat that can't be read must not end the search. */
async function searchSession(query: string, id: string): Promise<Session | null> {
  try {
    const session = await rendererApplication.sessions.repository.getSession(id)
    const messages = session ? searchSessionMessages(session, query) : []
    return session && messages.length > 0 ? { ...session, messages } : null
  } catch (error) {
    log.warn('A chat could not be searched:', { sessionId: id, error: describeError(error) })
    return null
  }
}
