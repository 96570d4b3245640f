// In a long agent run old tool results are cleared from what the next step sends, before the context is full.
// The conversation itself keeps them.
import type { ModelMessage, ToolModelMessage } from 'ai'
import {
  CHARS_PER_TOKEN,
  estimateModelMessageTokens,
  serializedOutputLength,
  type ToolResultOutput,
} from './message-size'

/** The share of the context threshold at which clearing starts. */
export const MID_RUN_RELIEF_ACTIVATION_RATIO = 0.9
/** The newest tool messages stay whole; if that is not enough, only the last one does. */
export const MID_RUN_KEEP_RECENT_TOOL_MESSAGES = 2
/** Outputs up to this length are not worth clearing. */
export const MIN_STUB_OUTPUT_CHARS = 400
export const TOOL_RESULT_STUB_TEXT =
  '[Old tool result cleared to save context space. Call the tool again if this result is needed.]'

interface ReliefOptions {
  thresholdTokens: number
  activationRatio?: number
  keepRecentToolMessages?: number
}

/** Takes the messages of a coming step; gives the messages to send in their place, or nothing when they may stay. */
export type ToolResultRelief = (messages: ModelMessage[]) => ModelMessage[] | undefined

/**
 * One for each run. What a step cleared stays cleared in all later steps, so that the provider's prompt cache
 * finds the same beginning again.
 */
export function createMidRunToolResultRelief({
  thresholdTokens,
  activationRatio = MID_RUN_RELIEF_ACTIVATION_RATIO,
  keepRecentToolMessages = MID_RUN_KEEP_RECENT_TOOL_MESSAGES,
}: ReliefOptions): ToolResultRelief {
  const limit = Math.floor(thresholdTokens * activationRatio)
  let boundary = 0
  let keep = Math.max(1, keepRecentToolMessages)

  return messages => {
    if (messages.length === 0 || limit <= 0) return undefined
    const total = messages.reduce((sum, message) => sum + estimateModelMessageTokens(message), 0)
    let relieved = clearBefore(messages, boundary)
    while (total - relieved.savedTokens >= limit) {
      const cut = findCut(messages, keep)
      if (cut > boundary) {
        boundary = cut
        relieved = clearBefore(messages, boundary)
      } else if (keep > 1) keep--
      else break
    }
    return relieved.messages
  }
}

/** The same message when nothing in it is worth clearing. */
export function stubToolMessage(message: ToolModelMessage): { message: ToolModelMessage; savedChars: number } {
  let savedChars = 0
  const content = message.content.map(part => {
    if (part.type !== 'tool-result' || !isStubbableOutput(part.output)) return part
    const length = serializedOutputLength(part.output)
    if (length <= MIN_STUB_OUTPUT_CHARS) return part
    savedChars += length - TOOL_RESULT_STUB_TEXT.length
    return { ...part, output: { type: 'text' as const, value: TOOL_RESULT_STUB_TEXT } }
  })
  return savedChars > 0 ? { message: { ...message, content }, savedChars } : { message, savedChars }
}

/** Errors are short and the model needs them. */
export function isStubbableOutput(output: ToolResultOutput): boolean {
  return output.type === 'text' || output.type === 'json' || output.type === 'content'
}

function clearBefore(messages: ModelMessage[], boundary: number) {
  let savedChars = 0
  const cleared = messages.map((message, index) => {
    if (index >= boundary || message.role !== 'tool') return message
    const stubbed = stubToolMessage(message)
    savedChars += stubbed.savedChars
    return stubbed.message
  })
  return {
    messages: savedChars > 0 ? cleared : undefined,
    savedTokens: Math.floor(savedChars / CHARS_PER_TOKEN),
  }
}

/** The index after which only the newest `keep` tool messages remain. */
function findCut(messages: ModelMessage[], keep: number): number {
  let count = 0
  for (let index = messages.length - 1; index >= 0; index--) {
    if (messages[index]?.role === 'tool' && ++count > keep) return index + 1
  }
  return 0
}
