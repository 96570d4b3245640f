/*
 * Adds up what the next request of a chat will cost: the draft with its files, and the stored
 * messages that go along. The chat is first narrowed to what matters for counting, then its
 * context is selected and summed, and counts that are still lacking become tasks for a queue that
 * lives as long as the chat is open. Once no task is left, the total is remembered under a key
 * made of the context and the counting rules. Coming back to an unfinished count of the same
 * context shows that total meanwhile. Draft and context are counted by the same rules.
 */
import { useDeferredValue, useEffect, useMemo, useRef } from 'react'
import type { Message, MessageFile } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { isContextEligibleMessage } from '../../core/session/compaction-boundary'
import { useSessionPart } from '../../platform/session-cache/use-session-part'
import { mergeDefaultSessionSettings } from '../sessions/session-settings'
import { analyzeContextTokens, type CountingRules, type TokenTask } from '../tokens/analyze-tokens'
import { findTokenCount, isOnlySearched, sumAttachmentTokens } from '../tokens/attachment-counts'
import { ComputationQueue } from '../tokens/computation-queue'
import { getDraftTokenizationText } from '../tokens/count-tasks'
import { getTokenizerType, type TokenModel } from '../tokens/tokenizer-type'
import { useDraftTextTokens } from '../tokens/use-draft-text-tokens'
import { useAttachmentRules } from './attachment-rules'
import { getContextMessagesForTokenEstimation } from './estimated-context'
import { getContextTokensCacheKey, getRememberedCount, rememberCount } from './remembered-count'

export interface ContextTokens {
  /**
   * Text and files of the draft together.
   */
  currentInputTokens: number
  isCurrentInputApproximate: boolean
  /**
   * While counts are lacking this is the remembered total if there is one, otherwise the sum so
   * far.
   */
  contextTokens: number
  /**
   * Also true as long as any message waits for its count.
   */
  isContextApproximate: boolean
  totalTokens: number
  /**
   * True while either the draft's text or a message of the context is being counted.
   */
  isCalculating: boolean
  /** Messages that go along, and how many of them are still to be counted. */
  messageCount: number
  pendingMessageCount: number
}

/**
 * What the next request of a chat costs, undefined until the chat has been read. Counts what its messages lack, for as
 * long as somebody looks. Without an id it is a new chat.
 */
export function useContextTokens(
  sessionId: string | undefined,
  model: TokenModel | undefined,
  constructedMessage: Message,
): ContextTokens | undefined {
  const tokenizerType = getTokenizerType(model)
  const input = useDraftTextTokens(getDraftTokenizationText(constructedMessage), tokenizerType)
  // Both hooks above the early return must run at every render, as React tells hooks apart by
  // their order.
  const context = useCountedContext(sessionId, model)
  if (!context) return undefined
  const { files = [] } = constructedMessage
  const { rules } = context
  const currentInputTokens = input.tokens + sumAttachmentTokens(files, model, rules)
  // A file that is only searched needs no count, so lacking one does not make the sum an estimate.
  const isCounted = (file: MessageFile) => isOnlySearched(file) || findTokenCount(file, model, rules) !== undefined
  // In the sandbox files are not written out, so missing counts of their texts do not matter. A
  // draft without files passes as counted.
  const isEstimated = !rules.sandboxMode && !files.every(isCounted)
  return {
    currentInputTokens,
    isCurrentInputApproximate: input.isApproximate || isEstimated,
    contextTokens: context.tokens,
    isContextApproximate: context.isApproximate,
    totalTokens: currentInputTokens + context.tokens,
    isCalculating: input.isCalculating || context.pendingMessageCount > 0,
    messageCount: context.messageCount,
    pendingMessageCount: context.pendingMessageCount,
  }
}

/**
 * Gives undefined only for a chat that has an id but is not read yet; a new chat without an id
 * gets zeros.
 */
function useCountedContext(sessionId: string | undefined, model: TokenModel | undefined) {
  // The list of messages is drawn first, and this in a task of its own: in a very long chat each takes its time.
  const chat = useDeferredValue(useSessionPart(sessionId, selectContextSource, isSameSource))
  const tokenizerType = getTokenizerType(model)
  // The rules are taken apart so that the memo below compares plain values and does not count
  // again for a mere new object.
  const { modelSupportToolUseForFile, sandboxMode } = useAttachmentRules(chat?.settings, model)
  const context = useMemo(
    () => countContext(chat, { tokenizerType, modelSupportToolUseForFile, sandboxMode }),
    [chat, tokenizerType, modelSupportToolUseForFile, sandboxMode],
  )
  const { key, tokens, pendingTasks, messageCount } = context
  useComputationQueue(sessionId, pendingTasks)

  const isComplete = pendingTasks.length === 0
  useEffect(() => {
    // A partial sum must not be stored, or it would later be shown as the whole.
    if (key && isComplete) rememberCount(key, tokens, messageCount)
  }, [key, isComplete, tokens, messageCount])
  if (sessionId && !chat) return undefined
  // A complete count always goes before the remembered one.
  const remembered = key && !isComplete ? getRememberedCount(key) : undefined
  // A message can have several tasks, so the pending ones are told apart by message: three tasks
  // for two messages make 2.
  return {
    tokens: remembered?.contextTokens ?? tokens,
    isApproximate: context.isApproximate || !isComplete,
    messageCount,
    rules: { modelSupportToolUseForFile, sandboxMode },
    pendingMessageCount: new Set(pendingTasks.map(({ messageId }) => messageId)).size,
  }
}

function countContext(chat: ContextSource | undefined, rules: CountingRules) {
  // Without a key nothing is remembered for a chat that does not exist yet.
  if (!chat) return { tokens: 0, pendingTasks: [], messageCount: 0, isApproximate: false }
  const { id: sessionId, compactionPoints } = chat
  const settings = mergeDefaultSessionSettings(chat)
  // The draft is not among these messages, so the newest stored one gets no extra place: a limit
  // of 6 counts 6 messages here.
  const messages = getContextMessagesForTokenEstimation(chat, { settings })
  const { breakdown, pendingTasks, hasApproximateText } = analyzeContextTokens(messages, rules)
  const { maxContextMessageCount } = settings
  // Undefined when nothing goes along; the key then holds null in its place.
  const lastMessageId = messages.at(-1)?.id
  return {
    key: getContextTokensCacheKey({
      sessionId,
      maxContextMessageCount,
      lastMessageId,
      compactionPoints,
      ...rules,
    }),
    tokens: breakdown.text + breakdown.attachments + breakdown.toolCalls,
    pendingTasks,
    messageCount: messages.length,
    isApproximate: hasApproximateText,
  }
}

/** Leaving the chat ends its work; who comes back finds what is done already. */
function useComputationQueue(sessionId: string | undefined, tasks: readonly TokenTask[]): void {
  // Kept in a ref so that the second effect reaches the queue that the first one started.
  const queue = useRef<ComputationQueue>(undefined)
  // Has to stand before the effect that hands over the tasks: effects run in order, and on the
  // first run the queue must exist by then.
  useEffect(() => {
    if (!sessionId) return undefined
    const started = new ComputationQueue(sessionId)
    queue.current = started
    return () => started.stop()
  }, [sessionId])
  useEffect(() => queue.current?.setTasks(tasks), [tasks])
}

type ContextSource = Pick<Session, 'id' | 'type' | 'settings' | 'messages' | 'compactionPoints'>

/** Without the replies in the making, which change all the time. */
function selectContextSource({ id, type, settings, messages, compactionPoints }: Session): ContextSource {
  // The filter makes a new array each time, so the arrays themselves can never be compared by
  // identity.
  return { id, type, settings, messages: messages.filter(isContextEligibleMessage), compactionPoints }
}

/**
 * While a reply is being written the rest stays equal, so nothing is counted again. Messages are
 * compared by identity, so a change counts only if it brings a new object. The lengths are
 * compared first because every() would not notice further messages at the end of the other list.
 */
function isSameSource(one: ContextSource, other: ContextSource): boolean {
  return (
    one.id === other.id &&
    one.settings === other.settings &&
    one.compactionPoints === other.compactionPoints &&
    one.messages.length === other.messages.length &&
    one.messages.every((message, index) => message === other.messages[index])
  )
}
