// What messages cost by the counts that they hold, and which counts they lack.
import type { Message, MessageFile, MessageLink } from '../../../shared/session/message'
import { estimateMessageToolCallTokens } from '../../core/session/tool-call-tokens'
import {
  type AttachmentRules,
  type ContentMode,
  getContentMode,
  getSandboxAttachmentTokens,
  getTokenCacheKey,
  isOnlySearched,
} from './attachment-counts'
import { canRetryExactTokenization } from './exact-count-failures'
import { getKnownTextTokens } from './message-tokens'
import type { TokenizerType } from './tokenizer-type'

/** A count that is missing. It holds what is to be counted: when that changes, it is another object. */
export type TokenTask = { messageId: string; tokenizerType: TokenizerType } & (
  | { type: 'message-text'; contentParts: Message['contentParts'] }
  | { type: 'attachment'; attachment: MessageFile | MessageLink; contentMode: ContentMode }
)

export interface TokenBreakdown {
  text: number
  attachments: number
  toolCalls: number
}

export interface TokenAnalysis {
  /**
   * Covers what is known so far; a missing count adds its task and raises the sum once it is
   * stored.
   */
  breakdown: TokenBreakdown
  /** The latest messages first. */
  pendingTasks: TokenTask[]
  /** Some text could not be counted, only estimated. */
  hasApproximateText: boolean
}

export interface CountingRules extends AttachmentRules {
  tokenizerType: TokenizerType
}

export function analyzeContextTokens(contextMessages: readonly Message[], rules: CountingRules): TokenAnalysis {
  const breakdown: TokenBreakdown = { text: 0, attachments: 0, toolCalls: 0 }
  const pendingTasks: TokenTask[] = []
  let hasApproximateText = false
  // Walks a reversed copy, so the caller's array keeps its order. The order of the tasks follows
  // from this walk: for each message its text first, then its attachments.
  for (const message of contextMessages.toReversed()) {
    const text = analyzeMessageText(message, rules.tokenizerType)
    breakdown.text += text.tokens
    hasApproximateText ||= text.isApproximate
    if (text.task) pendingTasks.push(text.task)
    // Returns the sum of the known counts and pushes the missing ones onto the same list of tasks.
    breakdown.attachments += analyzeAttachments(message, rules, pendingTasks)
    breakdown.toolCalls += estimateMessageToolCallTokens(message)
  }
  return { breakdown, pendingTasks, hasApproximateText }
}

function analyzeMessageText(message: Message, tokenizerType: TokenizerType) {
  const { id: messageId, contentParts, tokenCountMap, tokenCalculatedAt, tokenCountApproximate, updatedAt } = message
  const tokens = getKnownTextTokens(message, tokenizerType)
  // A count without a time is taken as current, because infinity is never below `updatedAt`. With
  // a time, a count made at 1 is stale for a text changed at 2, but still good for one changed at
  // 1.
  const { [tokenizerType]: calculatedAt = Number.POSITIVE_INFINITY } = tokenCalculatedAt ?? {}
  const isCounted = tokenCountMap?.[tokenizerType] !== undefined && calculatedAt >= (updatedAt ?? 0)
  const isApproximate = isCounted && tokenCountApproximate?.[tokenizerType] === true
  // An estimate is final only when its retries are used up. Until then its tokens are reported
  // together with a task, so the total does not drop to zero while the exact count is awaited.
  if (isCounted && !(isApproximate && canRetryExactTokenization(contentParts))) return { tokens, isApproximate }
  // Passes on the very array of the message, not a copy: the retries are remembered by that array,
  // and a result is stored only for the text it was made from.
  const task: TokenTask = { type: 'message-text', messageId, tokenizerType, contentParts }
  return { tokens, isApproximate, task }
}

/** Adds what is missing to the tasks. */
function analyzeAttachments(message: Message, rules: CountingRules, tasks: TokenTask[]): number {
  const { files = [], links = [] } = message
  const attachments = [...files, ...links]
  // Names cost the same whatever the files hold, so nothing is left to count, and attachments
  // without a storage key are included too. Two of them come to 40 + 2 * 15 = 70.
  if (rules.sandboxMode) return getSandboxAttachmentTokens(attachments.length)
  let tokens = 0
  for (const attachment of attachments) {
    // Without a storage key, or when only searched, an attachment adds neither tokens nor a task.
    if (!attachment.storageKey || isOnlySearched(attachment)) continue
    const { lineCount, byteLength, tokenCountMap } = attachment
    const contentMode = getContentMode(attachment, rules)
    // Whole text and preview have separate counts, so a change of the rules can turn a counted
    // file into one that lacks its count.
    const counted = tokenCountMap?.[getTokenCacheKey(rules.tokenizerType, contentMode)]
    // A count alone is not enough: without its line count a file passes for a short one, and its
    // mode would be wrong for a long one. Such a file adds nothing yet and gets a task.
    if (counted !== undefined && lineCount !== undefined && byteLength !== undefined) tokens += counted
    else {
      const { tokenizerType } = rules
      tasks.push({ type: 'attachment', messageId: message.id, tokenizerType, attachment, contentMode })
    }
  }
  return tokens
}
