// What the model reads as the result of a tool.
import type { JSONValue, ToolResultPart } from 'ai'
import type { MessageToolCallPart } from '../../../shared/session/message'

export type ToolResultOutput = ToolResultPart['output']

/** The value as JSON has it. What JSON can't hold becomes text. */
export function toSafeJSONValue(value: unknown): JSONValue {
  if (value === undefined || value === null) return null
  try {
    const text = JSON.stringify(value, (_key, nested) => {
      if (nested instanceof Error) return { error: nested.message || String(nested) }
      return typeof nested === 'bigint' ? String(nested) : nested
    })
    return text === undefined ? stringifyErrorResult(value) : JSON.parse(text)
  } catch {
    return stringifyErrorResult(value) // A cycle.
  }
}

export function stringifyErrorResult(value: unknown): string {
  if (value === undefined || value === null) return 'Tool call failed'
  if (typeof value !== 'object') return String(value)
  if ('message' in value && typeof value.message === 'string') return value.message
  if ('error' in value && typeof value.error === 'string') return value.error
  try {
    return JSON.stringify(value) ?? String(value)
  } catch {
    return String(value)
  }
}

/** A result too large for the conversation: its beginning, and where the model finds the rest. */
export function truncatedToolResultOutput(part: MessageToolCallPart): ToolResultOutput {
  return {
    type: 'json',
    value: {
      _truncated: true,
      preview: previewOf(part),
      fullResultFileKey: part.resultStorageKey ?? '',
      hint: 'Result was too large and has been truncated. Use the read_file tool with the fullResultFileKey above to read the complete result.',
    },
  }
}

/** For a truncated result that is shown as a picture. */
export function appendTruncatedResultNotice(output: ToolResultOutput, part: MessageToolCallPart): ToolResultOutput {
  const notice = `Additional tool result data was truncated. Preview: ${previewOf(part)}. Full result file key: ${part.resultStorageKey}.`
  if (output.type === 'content') return { ...output, value: [...output.value, { type: 'text', text: notice }] }
  return output.type === 'text' ? { ...output, value: `${output.value}\n${notice}` } : output
}

function previewOf({ result }: MessageToolCallPart): string {
  if (result === undefined || result === null) return ''
  return typeof result === 'string' ? result : JSON.stringify(toSafeJSONValue(result))
}
