import { QueryClient } from '@tanstack/react-query'

const HOUR = 3_600_000

export const QueryKeys = {
  ChatSessionsList: ['chat-sessions-list'],
  ArchivedChatSessionsList: ['archived-chat-sessions-list'],
  /** Holds null for a chat that is known to be gone. */
  ChatSession: (sessionId: string) => ['chat-session', sessionId],
  /** What the context of a chat costs, as it was last counted. */
  ContextTokens: ['context-tokens'],
} as const

export function createChatQueryClient(): QueryClient {
  // Most of what is asked for lies in the page's own storage, which needs no network.
  const client = new QueryClient({ defaultOptions: { queries: { networkMode: 'always' } } })
  // Chats and their lists share with the last ones what has not changed. Comparing them deeply would find no more.
  for (const [name] of [QueryKeys.ChatSession(''), QueryKeys.ChatSessionsList, QueryKeys.ArchivedChatSessionsList]) {
    client.setQueryDefaults([name], { structuralSharing: false })
  }
  client.setQueryDefaults(QueryKeys.ContextTokens, { staleTime: Number.POSITIVE_INFINITY, gcTime: HOUR })
  return client
}
