// A quick estimate: counting the tokens of every tool call exactly would take longer than the answer is worth.
import type { MessageContentPart, MessageToolCallPart } from '../../../shared/session/message'

export const TOOL_CALL_PART_OVERHEAD_TOKENS = 8
const CHARACTERS_PER_TOKEN = 4

const estimates = new WeakMap<MessageToolCallPart, number>()

export function estimateToolCallPartTokens(part: MessageToolCallPart): number {
  const known = estimates.get(part)
  if (known !== undefined) return known
  const finished = part.state === 'result' || part.state === 'error'
  const length = textLength(part.args) + (finished ? textLength(part.result) : 0)
  const tokens = Math.ceil(length / CHARACTERS_PER_TOKEN) + TOOL_CALL_PART_OVERHEAD_TOKENS
  estimates.set(part, tokens)
  return tokens
}

export function estimateMessageToolCallTokens({ contentParts = [] }: { contentParts?: readonly MessageContentPart[] }) {
  return contentParts.reduce((sum, part) => sum + (part.type === 'tool-call' ? estimateToolCallPartTokens(part) : 0), 0)
}

function textLength(value: unknown): number {
  if (typeof value === 'string') return value.length
  try {
    return value == null ? 0 : (JSON.stringify(value)?.length ?? 0)
  } catch {
    return 0 // A value without a JSON form is not sent either.
  }
}
