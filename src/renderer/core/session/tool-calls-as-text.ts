// For requests to a model that is offered no tools: finished calls become text, the others are left out.
import { cutText } from '../../../shared/cut-text'
import type { Message, MessageToolCallPart } from '../../../shared/session/message'

export const TOOL_FLATTEN_ARGS_PREVIEW_CHARS = 500
export const TOOL_FLATTEN_RESULT_PREVIEW_CHARS = 1500

/**
 * A message without a tool call comes back as the same object, while one with calls is copied.
 * Since unfinished calls yield an empty list here, a message made of nothing else ends up with no
 * content parts but stays in the list.
 */
export function flattenToolCallPartsToText(messages: readonly Message[]): Message[] {
  return messages.map(message => {
    if (!message.contentParts.some(part => part.type === 'tool-call')) return message
    const contentParts = message.contentParts.flatMap(part => {
      if (part.type !== 'tool-call') return part
      const text = flattenToolCallPart(part)
      return text === null ? [] : { type: 'text' as const, text }
    })
    return { ...message, contentParts }
  })
}

export function flattenToolCallPart(part: MessageToolCallPart): string | null {
  if (part.state === 'call' || part.state === 'paused') return null
  const args = truncatePreview(serializeForPreview(part.args), TOOL_FLATTEN_ARGS_PREVIEW_CHARS)
  const result = truncatePreview(serializeForPreview(part.result), TOOL_FLATTEN_RESULT_PREVIEW_CHARS)
  // Empty args drop their line, but an empty result still shows: a finished call without either
  // reads "[tool x]" and then "result: (empty)".
  return [`[tool ${part.toolName}]`, ...(args ? [`args: ${args}`] : []), `${part.state}: ${result || '(empty)'}`].join(
    '\n',
  )
}

export function serializeForPreview(value: unknown): string {
  if (value === undefined || value === null) return ''
  if (typeof value === 'string') return value
  try {
    // A function or symbol has no JSON form and gives undefined, hence the fallback to an empty
    // string.
    return JSON.stringify(value) ?? ''
  } catch {
    return String(value) // Circular, or a number too large for JSON.
  }
}

/**
 * The limit applies to the kept text alone and the note comes on top: 600 characters at a limit of
 * 500 end in "…[truncated, 600 chars total]".
 */
export function truncatePreview(text: string, limit: number): string {
  return text.length <= limit ? text : `${cutText(text, limit)}…[truncated, ${text.length} chars total]`
}
