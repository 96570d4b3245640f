// The last complete count of a chat's context, so that it stands there at once when somebody comes back to the chat.
import type { CompactionPoint } from '../../../shared/session/session'
import { rendererApplication } from '../../platform/application'
import { QueryKeys } from '../../platform/session-cache/query-client'
import type { TokenizerType } from '../tokens/tokenizer-type'

export interface RememberedCount {
  contextTokens: number
  messageCount: number
  timestamp: number
}

/** A new message, a new summary or another way to count makes another key. */
export function getContextTokensCacheKey({
  sessionId,
  maxContextMessageCount = Number.MAX_SAFE_INTEGER,
  lastMessageId = null,
  compactionPoints,
  tokenizerType,
}: {
  sessionId: string
  maxContextMessageCount?: number
  /** Of the context. */
  lastMessageId?: string | null
  compactionPoints?: readonly CompactionPoint[]
  tokenizerType: TokenizerType
}) {
  const boundaryId = getLatestCompactionBoundaryId(compactionPoints)
  return [
    ...QueryKeys.ContextTokens,
    'v2',
    sessionId,
    maxContextMessageCount,
    lastMessageId,
    boundaryId,
    tokenizerType,
  ] as const
}

type ContextTokensKey = ReturnType<typeof getContextTokensCacheKey>

export function getRememberedCount(key: ContextTokensKey): RememberedCount | undefined {
  return rendererApplication.queryClient.getQueryData(key)
}

export function rememberCount(key: ContextTokensKey, contextTokens: number, messageCount: number): void {
  const count: RememberedCount = { contextTokens, messageCount, timestamp: Date.now() }
  rendererApplication.queryClient.setQueryData(key, count)
}

/** Of equally old ones the first. */
function getLatestCompactionBoundaryId(points: readonly CompactionPoint[] = []): string | null {
  const latest = points.toSorted((one, other) => other.createdAt - one.createdAt)[0]
  return latest?.boundaryMessageId ?? null
}
