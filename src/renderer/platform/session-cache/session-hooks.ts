/*
 * Builds the React hooks through which components read chats and lists from the query cache. They
 * are bound to one set of query definitions, and the application type is extended to carry them as
 * sessionHooks.
 */
import { useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { SessionQueries } from './session-queries'
import { listRecords } from './session-records'

declare module '../application' {
  interface RendererApplication {
    sessionHooks: SessionHooks
  }
}

export type SessionHooks = ReturnType<typeof createSessionHooks>

export function createSessionHooks(queries: SessionQueries) {
  return {
    /** A chat, null once it is gone; nothing is asked for without an id. */
    useSession(id: string | null | undefined) {
      // React needs the same hooks at every render, so a missing id switches the query off instead
      // of returning early.
      const { data, status, error, isPending, isFetching, refetch } = useQuery({
        ...queries.session(id ?? ''),
        enabled: Boolean(id),
      })
      return { session: data, status, error, isPending, isFetching, refetch }
    },

    useSessionList() {
      // The library redraws a component only for the result fields it has read, so taking out a
      // further field here adds redraws.
      const { data, refetch, fetchNextPage, hasNextPage, isFetchingNextPage } = useInfiniteQuery(queries.sessions)
      // Keeps the same array until the pages change, so it can serve as a dependency.
      const sessionMetaList = useMemo(() => listRecords(data), [data])
      return { sessionMetaList, refetch, fetchNextPage, hasNextPage, isFetchingNextPage }
    },

    useArchivedSessionList() {
      const { data, isLoading, isError, refetch, fetchNextPage, hasNextPage, isFetchingNextPage } = useInfiniteQuery(
        queries.archivedSessions,
      )
      const archivedSessionMetaList = useMemo(() => listRecords(data), [data])
      return { archivedSessionMetaList, isLoading, isError, refetch, fetchNextPage, hasNextPage, isFetchingNextPage }
    },
  }
}
