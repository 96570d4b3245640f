import { infiniteQueryOptions, type QueryClient, type QueryKey, queryOptions } from '@tanstack/react-query'
import type { Session, SessionMetaPage } from '../../../shared/session/session'
import { QueryKeys } from './query-client'

/** What the cache asks of the session service. */
export interface SessionSource {
  getSession(id: string): Promise<Session | null>
  listSessionsMetaPage(cursor: number, limit?: number): Promise<SessionMetaPage>
  listArchivedSessionsMetaPage(cursor: number, limit?: number): Promise<SessionMetaPage>
}

export type SessionQueries = ReturnType<typeof createSessionQueryDefinitions>

/** Nothing here goes stale by time: the cache hears of every change. */
export function createSessionQueryDefinitions(source: SessionSource) {
  return {
    session: (id: string) =>
      queryOptions({
        queryKey: QueryKeys.ChatSession(id),
        queryFn: ({ client, queryKey }) => readUnlessChanged(client, queryKey, () => source.getSession(id)),
        staleTime: Number.POSITIVE_INFINITY,
        // A disk that is busy is free again soon. Whoever waits for a chat that can't be read wants to know.
        retry: 1,
        retryDelay: 500,
      }),
    sessions: infiniteQueryOptions({
      queryKey: QueryKeys.ChatSessionsList,
      queryFn: ({ pageParam }) => source.listSessionsMetaPage(pageParam),
      initialPageParam: 0,
      getNextPageParam: page => page.nextCursor,
      staleTime: Number.POSITIVE_INFINITY,
    }),
    archivedSessions: infiniteQueryOptions({
      queryKey: QueryKeys.ArchivedChatSessionsList,
      queryFn: ({ pageParam }) => source.listArchivedSessionsMetaPage(pageParam),
      initialPageParam: 0,
      getNextPageParam: page => page.nextCursor,
      staleTime: Number.POSITIVE_INFINITY,
    }),
  }
}

/** A write may put its newer chat into the cache while the old one is being read: then that one counts. */
async function readUnlessChanged(client: QueryClient, queryKey: QueryKey, read: () => Promise<Session | null>) {
  const before = client.getQueryState(queryKey)?.dataUpdateCount
  const session = await read()
  const state = client.getQueryState<Session | null>(queryKey)
  return state?.data !== undefined && state.dataUpdateCount !== before ? state.data : session
}
