import { uniqBy } from 'es-toolkit'
import { startTransition, useCallback, useRef, useState } from 'react'
import type { Message } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import { areSystemPromptsHidden, resolveSessionMode } from '../../../engine/actions/session-mode'
import { getSessionAgentModeEntry } from '../../../engine/actions/work-mode-entry'
import { searchSessions } from '../../../engine/sessions/search-sessions'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'

const log = getLogger('search')

export interface ChatSearch {
  words: string
  /** Null: in all chats. */
  sessionId: string | null
  state: 'running' | 'done' | 'failed'
  /** Each with nothing but the messages that were found in it. */
  sessions: readonly Session[]
  /** Where the chats begin that are searched once people have seen all of these. */
  next: number | null
}

/** The last search. A new one ends the one before. */
export function useChatSearch() {
  const [search, setSearch] = useState<ChatSearch>()
  const running = useRef<AbortController>(undefined)

  const goOn = useCallback(async (begun: ChatSearch) => {
    running.current?.abort()
    running.current = new AbortController()
    const { signal } = running.current
    const { words, sessionId, next } = begun
    setSearch({ ...begun, state: 'running' })
    // What people type comes first.
    const change = (next: (search: ChatSearch) => Partial<ChatSearch>) =>
      startTransition(() => {
        if (!signal.aborted) setSearch(search => search && { ...search, ...next(search) })
      })
    try {
      // A chat that has moved up in the list meanwhile moves others to where the search goes on.
      const add = (found: Session[]) =>
        change(({ sessions }) => ({ sessions: uniqBy([...sessions, ...found], ({ id }) => id) }))
      const options = { signal, isWanted: isShownInChat, from: next ?? undefined }
      const end = await searchSessions(words, sessionId ?? undefined, add, options)
      change(() => ({ state: 'done', next: end }))
    } catch (error) {
      log.error('The search failed:', error)
      change(() => ({ state: 'failed' }))
    }
  }, [])
  const start = useCallback(
    (words: string, sessionId: string | null) => goOn({ words, sessionId, state: 'running', sessions: [], next: null }),
    [goOn],
  )
  return { search, start, goOn }
}

/** Whoever is led to a message has to find the words there. */
function isShownInChat({ role, backgroundTask, isForkMarker }: Message, session: Session): boolean {
  if (backgroundTask || isForkMarker) return false
  const mode = resolveSessionMode(getSessionAgentModeEntry(session.id, session).value)
  const { hideSystemPromptMessage } = rendererApplication.settings.getSettings()
  return role !== 'system' || !areSystemPromptsHidden(mode, hideSystemPromptMessage)
}
