// What a message holds beside its text, as every exported document shows it.
import type { Message, MessageToolCallPart } from '../../../shared/session/message'

export type ToolCallSummary = Pick<MessageToolCallPart, 'toolName' | 'state' | 'args' | 'result'> & { id: string }

/** By their ids, in the order of their first appearance, each as its latest part describes it. */
export function collectToolCallSummaries({ contentParts }: Message): Map<string, ToolCallSummary> {
  const summaries = new Map<string, ToolCallSummary>()
  for (const part of contentParts) {
    if (part.type !== 'tool-call') continue
    const { toolCallId: id, toolName, state } = part
    const { args = summaries.get(id)?.args, result = summaries.get(id)?.result } = part
    summaries.set(id, { id, toolName, state, args, result })
  }
  return summaries
}

export const getAttachmentNames = ({ files = [] }: Message): string[] => files.map(({ name }) => name).filter(Boolean)

/** Data in lines that people can read; nothing where there is none. */
export function stringifyDataForExport(value: unknown): string | undefined {
  if (value == null) return undefined
  const data = typeof value === 'string' ? readJson(value) : value
  if (typeof data === 'string') return data
  try {
    return JSON.stringify(data, null, 2) ?? String(data)
  } catch {
    return String(data) // It refers to itself.
  }
}

/** What the text of a record or a list says; any other text stays as it is. */
function readJson(text: string): unknown {
  if (!/^\s*(\{.*\}|\[.*\])\s*$/s.test(text)) return text
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
