// A chat keeps what a tool gave back, and a model reads it in the tool's own words.
import type { ModelMessage, ToolModelMessage, ToolSet } from 'ai'
import { asRecord } from '../../../shared/records'
import { VIEW_IMAGE_TOOL_NAME } from '../../core/agent-texts/view-image'

/**
 * Puts earlier results into the words in which they were told while their reply was made. So the service finds all of the
 * conversation in its cache, and the result of a command that people had to allow reads like any other.
 */
export function retellToolResults(messages: readonly ModelMessage[], tools: ToolSet): Promise<ModelMessage[]> {
  return Promise.all(
    messages.map(async message => {
      if (message.role !== 'tool') return message
      return { ...message, content: await Promise.all(message.content.map(part => retell(part, tools))) }
    }),
  )
}

type ToolPart = ToolModelMessage['content'][number]

async function retell(part: ToolPart, tools: ToolSet): Promise<ToolPart> {
  if (part.type !== 'tool-result' || part.output.type !== 'json') return part
  const { toolCallId, toolName, output } = part
  // Pictures have found their places already, and of a long result only the beginning is here.
  if (toolName === VIEW_IMAGE_TOOL_NAME || asRecord(output.value)?._truncated) return part
  const tell = tools[toolName]?.toModelOutput
  if (tell) return { ...part, output: await tell({ toolCallId, input: undefined, output: output.value }) }
  return typeof output.value === 'string' ? { ...part, output: { type: 'text', value: output.value } } : part
}
