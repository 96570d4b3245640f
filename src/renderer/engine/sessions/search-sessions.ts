import { sumBy } from 'es-toolkit'
import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { describeError } from '../../core/session/describe-error'
import { createRecordPattern, searchSessionMessages } from '../../core/session/search-messages'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'

const SEARCH_PAGE_SIZE = 30
/** In messages. The page of the list in which it is reached is still searched to its end, and people may go on from there. */
const SEARCH_RESULT_LIMIT = 50

const log = getLogger('search')

interface SearchOptions {
  /** Ends the search, and nothing more is found from that moment on. */
  signal?: AbortSignal
  /** What is left out here does not count as found: the search goes on past it. */
  isWanted?: (message: Message, session: Session) => boolean
  /** Where the search before has stopped. */
  from?: number
}

/**
 * Finds messages in one chat, or in all that are not archived. `onResults` gets the chats in the order of the list as
 * they are found, each with nothing but its matching messages. Tells where to go on when there are chats left.
 */
export async function searchSessions(
  query: string,
  sessionId: string | undefined,
  onResults: (sessions: Session[]) => void,
  { signal, isWanted = () => true, from = 0 }: SearchOptions = {},
): Promise<number | null> {
  const having = createRecordPattern(query)
  const search = async (id: string): Promise<Session[]> => {
    const session = signal?.aborted ? null : await readSession(id, having)
    if (!session || signal?.aborted) return []
    const messages = searchSessionMessages(session, query).filter(message => isWanted(message, session))
    return messages.length > 0 ? [{ ...session, messages }] : []
  }
  const tell = (found: Session[]) => {
    if (found.length > 0 && !signal?.aborted) onResults(found)
  }
  if (sessionId !== undefined) {
    tell(await search(sessionId))
    return null
  }

  const beginPage = async (cursor: number) => {
    const { items, nextCursor } = await rendererApplication.sessions.listSessionsMetaPage(cursor, SEARCH_PAGE_SIZE)
    return { nextCursor, found: Promise.all(items.map(({ id }) => search(id))) }
  }
  let count = 0
  let isRare = false
  let page = beginPage(from)
  while (true) {
    const { nextCursor, found } = await page
    // For rare words the next chats are read meanwhile. For others that would mostly be in vain.
    const ahead = isRare && nextCursor !== null ? beginPage(nextCursor) : undefined
    ahead?.catch(() => {}) // Told where it is waited for, if it still is.
    const sessions = (await found).flat()
    tell(sessions)
    count += sumBy(sessions, ({ messages }) => messages.length)
    isRare = count === 0
    await scheduler.postTask(() => {}) // People go on typing.
    if (nextCursor === null || count >= SEARCH_RESULT_LIMIT || signal?.aborted) return nextCursor
    page = ahead ?? beginPage(nextCursor)
  }
}

/** A chat that can't be read must not end the search. */
async function readSession(id: string, having: RegExp | undefined): Promise<Session | null> {
  try {
    return await rendererApplication.sessions.repository.getSession(id, having)
  } catch (error) {
    log.warn('A chat could not be searched:', { sessionId: id, error: describeError(error) })
    return null
  }
}
