// Tools of a server in the form that models are offered.
import type { CallToolResult, Client, Tool as ServerTool } from '@modelcontextprotocol/client'
import { dynamicTool, type JSONSchema7, type JSONValue, jsonSchema, type ToolSet } from 'ai'
import { asRecord, stringField } from '../../../shared/records'
import { truncateOutput } from '../tools/output/bounds'
import { asJson, EMPTY_TOOL_OUTPUT_TEXT } from '../tools/output/model-output'

/** People can stop a call; this only ends one that everybody has forgotten. */
const LONGEST_CALL = 3_600_000

/**
 * Passed in and not taken from the client, so that tools which were listed once can send later
 * calls over a newer connection.
 */
export type CallTool = (
  call: { name: string; arguments?: Record<string, unknown> },
  options: { signal?: AbortSignal; timeout: number },
) => Promise<CallToolResult>

/**
 * The signal stops only the listing; a call gets its own when it is executed. Should two tools
 * share a name, the later one replaces the earlier.
 */
export async function readTools(client: Client, callTool: CallTool, signal?: AbortSignal): Promise<ToolSet> {
  const { tools } = await client.listTools(undefined, { cacheMode: 'refresh', signal })
  return Object.fromEntries(tools.map(tool => [tool.name, toModelTool(callTool, tool)]))
}

function toModelTool(
  callTool: CallTool,
  { name, description, title, annotations, inputSchema }: ServerTool,
): ToolSet[string] {
  // The order matters: what stands after the spread wins. A schema without properties gets an
  // empty object, and `additionalProperties` is false whatever the server wrote.
  const schema = { ...inputSchema, properties: inputSchema.properties ?? {}, additionalProperties: false }
  return dynamicTool({
    description,
    title: title ?? annotations?.title,
    inputSchema: jsonSchema(schema as JSONSchema7),
    async execute(input, { abortSignal }): Promise<CallToolResult> {
      // A call that was stopped before it began is never sent, so it has no effect on the server.
      abortSignal?.throwIfAborted()
      const call = { name, arguments: asRecord(input) }
      // What the protocol notes beside the result would only cost tokens.
      const { _meta, ...result } = await callTool(call, { signal: abortSignal, timeout: LONGEST_CALL })
      // A failure that the server reports is returned with `isError` set and not thrown, so the
      // model can read what went wrong.
      return { ...result, isError: result.isError ?? false }
    },
    toModelOutput,
  })
}

type ModelOutput = Awaited<ReturnType<NonNullable<ToolSet[string]['toModelOutput']>>>
type ContentPart = Extract<ModelOutput, { type: 'content' }>['value'][number]

/**
 * Chooses by what the result holds. Without a content list the whole output goes out as JSON; with
 * an empty one the structured content does, if there is any; otherwise the parts do, and
 * structured content beside them is ignored. If both are missing, one placeholder text remains.
 */
export function toModelOutput({ output }: { output: unknown }): ModelOutput {
  const result = asRecord(output)
  if (!Array.isArray(result?.content)) return jsonOutput(output)
  if (result.content.length === 0 && result.structuredContent !== undefined) return jsonOutput(result.structuredContent)
  const parts = result.content.map(toContentPart)
  return { type: 'content', value: parts.length ? shorten(parts) : [textPart('')] }
}

/** Cut, it is no JSON any more. */
function jsonOutput(value: unknown): ModelOutput {
  const text = asJson(value)
  const shortened = truncateOutput(text)
  return shortened === text ? { type: 'json', value: value as JSONValue } : { type: 'text', value: shortened }
}

/** All texts together are as long as those of any other tool: many short ones fill a conversation as well. */
function shorten(parts: ContentPart[]): ContentPart[] {
  // Joined only to measure and, if need be, to cut. Pictures don't count towards the length.
  const text = parts.flatMap(part => (part.type === 'text' ? part.text : [])).join('\n')
  const shortened = truncateOutput(text)
  // If nothing was cut, the parts keep their number and order. Otherwise the texts become a single
  // one in front, and the other parts follow in their old order.
  return shortened === text ? parts : [textPart(shortened), ...parts.filter(({ type }) => type !== 'text')]
}

/**
 * Checks the fields as well as the type, as the item comes from outside. A picture without
 * `mimeType`, for instance, falls through to the last line and is shown as JSON text.
 */
function toContentPart(item: unknown): ContentPart {
  const record = asRecord(item)
  const [text, data, mediaType] = ['text', 'data', 'mimeType'].map(name => stringField(record, name))
  if (record?.type === 'text' && text !== undefined) return textPart(text)
  if (record?.type === 'image' && data !== undefined && mediaType !== undefined) {
    return { type: 'image-data', data, mediaType }
  }
  return textPart(JSON.stringify(item))
}

/** Services refuse empty texts. */
const textPart = (text: string): ContentPart => ({ type: 'text', text: text.trim() ? text : EMPTY_TOOL_OUTPUT_TEXT })
