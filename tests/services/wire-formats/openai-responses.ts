/*
 * Reads Responses requests and writes answers as output items, each with an index and an id
 * derived from it. In a stream, every item is announced, filled by deltas and then repeated in
 * full when done. Text and reasoning items stay open across pieces and are closed by a part of
 * another type or by the end, while tool calls and pictures open and finish within one call. The
 * closure holds the current index and the text gathered so far, so a writer serves a single
 * answer.
 */
import {
  type AnswerPart,
  type AskedMessage,
  asList,
  asText,
  type Ending,
  joinPieces,
  namedFrame,
  type RequestBody,
  type WireFormat,
} from './wire-format'

export const openAIResponses: WireFormat = {
  speaks: path => path.endsWith('/responses'),

  read: (_path, body) => ({
    modelId: asText(body.model),
    stream: body.stream === true,
    messages: asList(body.input).flatMap(readMessage),
    toolNames: asList(body.tools).map(tool => asText(tool.name)),
  }),

  stream({ modelId }) {
    // Points at the latest item. Only added raises it, and the first item gets 0.
    let index = -1
    /** The text or reasoning item that the last piece went to. */
    let open: Extract<AnswerPart, { text: string }> | undefined

    const added = (item: object) => namedFrame({ type: 'response.output_item.added', output_index: ++index, item })
    // Uses the current index, so it has to run after added for the same item and before added for
    // the next.
    const done = (part: AnswerPart) =>
      namedFrame({ type: 'response.output_item.done', output_index: index, item: itemOf(part, index) })
    const close = () => {
      const frames = open ? done(open) : ''
      open = undefined
      return frames
    }

    return {
      begin: () =>
        namedFrame({
          type: 'response.created',
          response: { id: 'resp_local', created_at: 1_700_000_000, model: modelId },
        }),

      part(part) {
        // The order of the operands matters: close still needs the old index, added raises it, and
        // done then reads the new one. The id is built with index + 1 because it is evaluated
        // before the raise.
        if (part.type === 'picture')
          return close() + added({ type: 'image_generation_call', id: `ig_${index + 1}` }) + done(part)
        if (part.type === 'tool-call') {
          // The call is announced with empty arguments, then sent as a single delta, and the done
          // item holds them in full.
          const call = { ...itemOf(part, index + 1), arguments: '' }
          const input = { type: 'response.function_call_arguments.delta', delta: part.input }
          return close() + added(call) + namedFrame({ ...input, item_id: call.id, output_index: index }) + done(part)
        }

        let frames = ''
        if (open?.type !== part.type) {
          frames = close() + added(itemOf({ ...part, text: '' }, index + 1))
          // A fresh copy with empty text, since pieces are added to it below and the caller's part
          // must not change. 'Hel' and 'lo' go out as two deltas, and the done item then says
          // 'Hello'.
          open = { ...part, text: '' }
          if (part.type === 'reasoning') {
            frames += namedFrame({
              type: 'response.reasoning_summary_part.added',
              item_id: `rs_${index}`,
              summary_index: 0,
            })
          }
        }
        if (open) open.text += part.text
        const delta =
          part.type === 'text'
            ? { type: 'response.output_text.delta', item_id: `msg_${index}` }
            : { type: 'response.reasoning_summary_text.delta', item_id: `rs_${index}`, summary_index: 0 }
        return frames + namedFrame({ ...delta, delta: part.text })
      },

      error: (status, message) =>
        namedFrame({
          type: 'error',
          sequence_number: 0,
          error: { type: 'server_error', code: `${status}`, message, param: null },
        }),

      // The open item has to be closed first, because the done frame belongs before the one that
      // finishes the response.
      end: ending =>
        close() +
        namedFrame({
          type: endOf(ending).incomplete_details ? 'response.incomplete' : 'response.completed',
          response: endOf(ending),
        }),
    }
  },

  whole: ({ modelId }, parts, ending) => ({
    id: 'resp_local',
    created_at: 1_700_000_000,
    model: modelId,
    output: joinPieces(parts).map(itemOf),
    ...endOf(ending),
  }),

  error: (status, message) => ({ error: { message, type: 'error', param: null, code: `${status}` } }),
}

/**
 * Gives a list so that flatMap can drop input items that are no messages. Tool outputs have no
 * role and are caught first; other items without one, such as earlier function calls, yield
 * nothing.
 */
function readMessage({ type, role, content, output }: RequestBody): AskedMessage[] {
  if (type === 'function_call_output') {
    return [{ role: 'tool', text: asText(output) || JSON.stringify(output), pictures: 0 }]
  }
  if (!role) return []
  const parts = asList(content)
  return [
    {
      role: role === 'developer' ? 'system' : (role as AskedMessage['role']),
      text: asText(content) || parts.map(part => asText(part.text)).join('\n'),
      pictures: parts.filter(part => part.type === 'input_image').length,
    },
  ]
}

const CUT_SHORT: Partial<Record<Ending['reason'], string>> = {
  length: 'max_output_tokens',
  'content-filter': 'content_filter',
}

/**
 * Details are null unless the answer was cut short, and the stream's end picks between the
 * completed and incomplete events by that.
 */
const endOf = ({ reason, inputTokens, outputTokens }: Ending) => ({
  incomplete_details: CUT_SHORT[reason] ? { reason: CUT_SHORT[reason] } : null,
  usage: { input_tokens: inputTokens, output_tokens: outputTokens },
})

/**
 * Also serves as a map callback in whole, where the position in the joined list becomes the index,
 * so ids match those of a stream with the same parts.
 */
function itemOf(part: AnswerPart, index: number) {
  if (part.type === 'text') {
    const content = [{ type: 'output_text', text: part.text, annotations: [] }]
    return { type: 'message', id: `msg_${index}`, role: 'assistant', content }
  }
  if (part.type === 'reasoning') {
    const summary = [{ type: 'summary_text', text: part.text }]
    return { type: 'reasoning', id: `rs_${index}`, summary, encrypted_content: 'sealed-by-the-stand-in' }
  }
  if (part.type === 'picture') return { type: 'image_generation_call', id: `ig_${index}`, result: part.base64 }
  const { id, name, input } = part
  // The item's own id comes from its position, while call_id keeps the id of the part, which a
  // later tool output refers to.
  return { type: 'function_call', id: `fc_${index}`, call_id: id, name, arguments: input, status: 'completed' }
}
