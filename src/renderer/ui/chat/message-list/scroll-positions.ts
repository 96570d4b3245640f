// Where people were in the chats that they had open, for as long as the page lives.
import type { StateSnapshot } from 'react-virtuoso'

export const MAX_SCROLL_CACHE_SIZE = 100

/** By session id, the one left last at the end. */
const sessionScrollPositionCache = new Map<string, StateSnapshot>()

export function getScrollPosition(sessionId: string): StateSnapshot | undefined {
  return sessionScrollPositionCache.get(sessionId)
}

export function setScrollPosition(sessionId: string, state: StateSnapshot): void {
  sessionScrollPositionCache.delete(sessionId)
  sessionScrollPositionCache.set(sessionId, state)
  const [oldest] = sessionScrollPositionCache.keys()
  if (sessionScrollPositionCache.size > MAX_SCROLL_CACHE_SIZE && oldest !== undefined) clearScrollPositionCache(oldest)
}

/** For a chat that is deleted. */
export function clearScrollPositionCache(sessionId: string): void {
  sessionScrollPositionCache.delete(sessionId)
}
