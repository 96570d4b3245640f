// Rough sizes of model messages, cheap enough to take before every step of a long run.
import type { ModelMessage, ToolModelMessage } from 'ai'

export const CHARS_PER_TOKEN = 4
export const PER_MESSAGE_OVERHEAD_TOKENS = 4

type ToolResult = Extract<ToolModelMessage['content'][number], { type: 'tool-result' }>
export type ToolResultOutput = ToolResult['output']

/**
 * Models count a picture by its area, never by the length of its base64 text, which is hundreds of times more.
 * So data of pictures and files is measured as if it were this text: 1,500 tokens each.
 */
const MEDIA_STAND_IN = '0'.repeat(1500 * CHARS_PER_TOKEN)

/** The SDK hands the same message objects to every step. */
const messageTokenCache = new WeakMap<ModelMessage, number>()

export function estimateModelMessageTokens(message: ModelMessage): number {
  const known = messageTokenCache.get(message)
  if (known !== undefined) return known
  const content = typeof message.content === 'string' ? message.content : message.content.map(withoutMediaData)
  const tokens = Math.ceil(jsonLength(content) / CHARS_PER_TOKEN) + PER_MESSAGE_OVERHEAD_TOKENS
  messageTokenCache.set(message, tokens)
  return tokens
}

/** Characters that a tool result takes up in the context. */
export function serializedOutputLength(output: ToolResultOutput): number {
  return jsonLength(withoutOutputMediaData(output))
}

function withoutMediaData(part: Exclude<ModelMessage['content'], string>[number]): unknown {
  if (part.type === 'image') return { ...part, image: MEDIA_STAND_IN }
  if (part.type === 'file') return { ...part, data: MEDIA_STAND_IN }
  if (part.type === 'tool-result') return { ...part, output: withoutOutputMediaData(part.output) }
  return part
}

function withoutOutputMediaData(output: ToolResultOutput): unknown {
  if (output.type !== 'content') return output
  return {
    ...output,
    value: output.value.map(part => (part.type === 'text' ? part : { ...part, data: MEDIA_STAND_IN })),
  }
}

function jsonLength(value: unknown): number {
  try {
    return JSON.stringify(value)?.length ?? 0
  } catch {
    // Tools may return what JSON can't hold; such a result is sent by other means and counts as empty here.
    return 0
  }
}
