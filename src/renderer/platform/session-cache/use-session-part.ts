import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import type { Session } from '../../../shared/session/session'
import { rendererApplication } from '../application'

/**
 * What a screen needs of a chat, undefined until there is one. It is drawn again only when that part is no longer equal:
 * a reply that grows changes the chat many times a second. Only the first `select` is used.
 */
export function useSessionPart<Part>(
  sessionId: string | undefined,
  select: (session: Session) => Part,
  isEqual: (one: Part, other: Part) => boolean = Object.is,
): Part | undefined {
  const [selectPart] = useState(() => {
    let last: Part | undefined
    return (session: Session | null) => {
      const part = session ? select(session) : undefined
      if (last === undefined || part === undefined || !isEqual(last, part)) last = part
      return last
    }
  })
  const query = rendererApplication.sessionQueryBridge.queries.session(sessionId ?? '')
  return useQuery({ ...query, enabled: Boolean(sessionId), select: selectPart }).data
}
