import type { Message } from '../../../shared/session/message'
import type { CompactionPoint } from '../../../shared/session/session'
import { isContextEligibleMessage } from '../../core/session/compaction-boundary'
import { orderSteeredMessagesForModel } from '../../core/session/sequence-messages'

export interface ContextSelection {
  compactionPoints?: readonly CompactionPoint[]
  /** Earlier messages beside the newest one; absent means all. */
  maxContextMessageCount?: number
}

/** Which messages a model sees. */
export function selectContextMessages(
  messages: readonly Message[],
  { compactionPoints, maxContextMessageCount = Number.MAX_SAFE_INTEGER }: ContextSelection = {},
): Message[] {
  const eligible = orderSteeredMessagesForModel(messages).filter(isContextEligibleMessage)
  const sound = applyCompaction(eligible, compactionPoints).filter(message => !message.error && !message.errorCode)
  return maxContextMessageCount < Number.MAX_SAFE_INTEGER ? applyMessageLimit(sound, maxContextMessageCount) : sound
}

/** Puts the latest summary in the place of all that it covers; the system message stays in front. */
export function applyCompaction(messages: readonly Message[], points?: readonly CompactionPoint[]): Message[] {
  const point = findLatestApplicableCompactionPoint(messages, points)
  const summary = point && messages.find(message => message.id === point.summaryMessageId)
  if (!summary) return messages.filter(message => !message.isSummary)
  const boundary = messages.findIndex(message => message.id === point.boundaryMessageId)
  const context = [summary, ...messages.slice(boundary + 1).filter(message => !message.isSummary)]
  const system = messages.find(message => message.role === 'system')
  return system && !context.includes(system) ? [system, ...context] : context
}

/** The newest one whose summary and boundary are both there; of equal ones the first. */
export function findLatestApplicableCompactionPoint(
  messages: readonly Message[],
  points: readonly CompactionPoint[] = [],
): CompactionPoint | undefined {
  if (points.length === 0) return undefined
  const ids = new Set(messages.map(message => message.id))
  const applicable = points.filter(point => ids.has(point.summaryMessageId) && ids.has(point.boundaryMessageId))
  return applicable.toSorted((one, other) => other.createdAt - one.createdAt)[0]
}

/**
 * Keeps the system message in front and about as many of the latest others as the limit says, and the newest one.
 * Cuts several at a time, so that most requests begin like the one before them and the provider's cache serves them.
 */
export function applyMessageLimit(messages: readonly Message[], limit: number): Message[] {
  const systemCount = messages[0]?.role === 'system' ? 1 : 0
  const window = limit + 1
  const excess = messages.length - systemCount - window
  if (excess <= 0) return [...messages]
  const step = Math.max(1, Math.ceil(window / 4))
  return messages.toSpliced(systemCount, Math.ceil(excess / step) * step)
}
