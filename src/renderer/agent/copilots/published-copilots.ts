// The copilots that the hosted service publishes, as screens show them.
import { skipToken, useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { listCopilotsByCursor, listCopilotTags } from '../../models/hosted/copilots'
import { useLanguage } from '../../platform/settings/current-settings'

const MINUTE = 60_000

/** The request itself tries again, and nobody asks the service only because people have come back to the window. */
const ASKED_ONCE = { retry: false, refetchOnWindowFocus: false }

interface RemoteCopilotsOptions {
  /** How many a page has. */
  limit?: number
  tag?: string
  search?: string
  /** Until then nobody asks for them. */
  isWanted?: boolean
}

/** Page by page, in the service's order. */
export function useRemoteCopilotsByCursor({ limit = 12, tag, search, isWanted = true }: RemoteCopilotsOptions = {}) {
  const language = useLanguage()
  const { data, ...query } = useInfiniteQuery({
    queryKey: ['remote-copilots', language, limit, tag, search],
    queryFn: isWanted
      ? ({ pageParam: cursor, signal }) => listCopilotsByCursor(language, { limit, cursor, tag, search }, signal)
      : skipToken,
    initialPageParam: undefined as string | undefined,
    getNextPageParam: ({ nextCursor }) => nextCursor,
    staleTime: MINUTE,
    gcTime: MINUTE,
    ...ASKED_ONCE,
  })
  return {
    ...query,
    copilots: useMemo(() => uniqueById(data?.pages.flatMap(({ copilots }) => copilots) ?? []), [data]),
  }
}

/** One that was published meanwhile moves the others on to the next page. */
const uniqueById = <Entry extends { id: string }>(entries: readonly Entry[]) => [
  ...new Map(entries.map(entry => [entry.id, entry])).values(),
]

export function useRemoteCopilotTags() {
  const language = useLanguage()
  const { data: tags = [], ...query } = useQuery({
    queryKey: ['remote-copilot-tags', language],
    queryFn: ({ signal }) => listCopilotTags(language, signal),
    staleTime: 60 * MINUTE,
    ...ASKED_ONCE,
  })
  return { ...query, tags }
}
