// The last complete count of a chat's context, so that it stands there at once when somebody comes back to the chat.
import type { CompactionPoint } from '../../../shared/session/session'
import { rendererApplication } from '../../platform/application'
import { QueryKeys } from '../../platform/session-cache/query-client'
import type { CountingRules } from '../tokens/analyze-tokens'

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
  modelSupportToolUseForFile = false,
  sandboxMode = false,
}: CountingRules & {
  sessionId: string
  maxContextMessageCount?: number
  /** Of the context. */
  lastMessageId?: string | null
  compactionPoints?: readonly CompactionPoint[]
}) {
  const boundaryId = getLatestCompactionBoundaryId(compactionPoints)
  return [
    ...QueryKeys.ContextTokens,
    'v3',
    sessionId,
    maxContextMessageCount,
    lastMessageId,
    boundaryId,
    tokenizerType,
    modelSupportToolUseForFile,
    sandboxMode,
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
