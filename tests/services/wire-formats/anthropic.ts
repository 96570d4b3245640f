import {
  type AnswerPart,
  type AskedMessage,
  asList,
  asText,
  type Ending,
  joinPieces,
  namedFrame,
  type WireFormat,
} from './wire-format'

export const anthropic: WireFormat = {
  speaks: path => path.endsWith('/messages'),

  read: (_path, body) => ({
    modelId: asText(body.model),
    stream: body.stream === true,
    messages: [
      ...asList(body.system).map((part): AskedMessage => ({ role: 'system', text: asText(part.text), pictures: 0 })),
      ...asList(body.messages).map(({ role, content }): AskedMessage => {
        const parts = asList(content)
        const result = parts.find(part => part.type === 'tool_result')
        return {
          role: result ? 'tool' : (role as AskedMessage['role']),
          text:
            asText(content) ||
            asText(result?.content) ||
            (result ? asList(result.content) : parts)
              .map(part => asText(part.text))
              .filter(Boolean)
              .join('\n'),
          pictures: parts.filter(part => part.type === 'image').length,
        }
      }),
    ],
    toolNames: asList(body.tools).map(tool => asText(tool.name)),
  }),

  stream({ modelId }) {
    let index = -1
    let open: string | undefined

    const start = (type: string, block: object) => {
      const closing = close()
      open = type
      return closing + namedFrame({ type: 'content_block_start', index: ++index, content_block: { type, ...block } })
    }
    const delta = (content: object) => namedFrame({ type: 'content_block_delta', index, delta: content })
    const close = () => {
      if (!open) return ''
      const signature = open === 'thinking' ? delta({ type: 'signature_delta', signature: SIGNATURE }) : ''
      open = undefined
      return signature + namedFrame({ type: 'content_block_stop', index })
    }

    return {
      begin: () =>
        namedFrame({
          type: 'message_start',
          message: {
            id: 'msg_local',
            type: 'message',
            role: 'assistant',
            model: modelId,
            content: [],
            usage: { input_tokens: 1, output_tokens: 1 },
          },
        }),
      part(part) {
        const block = blockOf(part)
        if (part.type === 'tool-call') {
          return (
            start('tool_use', { ...block, input: {} }) + delta({ type: 'input_json_delta', partial_json: part.input })
          )
        }
        const empty = block.type === 'thinking' ? { thinking: '', signature: '' } : { text: '' }
        const opening = open === block.type ? '' : start(block.type, empty)
        return opening + delta({ ...block, type: `${block.type}_delta`, signature: undefined })
      },
      error: (status, message) => namedFrame({ type: 'error', ...(anthropic.error(status, message) as object) }),
      end: ending =>
        close() +
        namedFrame({
          type: 'message_delta',
          delta: { stop_reason: stopReason(ending), stop_sequence: null },
          usage: usage(ending),
        }) +
        namedFrame({ type: 'message_stop' }),
    }
  },

  whole: ({ modelId }, parts, ending) => ({
    id: 'msg_local',
    type: 'message',
    role: 'assistant',
    model: modelId,
    content: joinPieces(parts).map(blockOf),
    stop_reason: stopReason(ending),
    stop_sequence: null,
    usage: usage(ending),
  }),

  error: (status, message) => ({
    type: 'error',
    error: { type: status === 529 ? 'overloaded_error' : 'api_error', message },
  }),
}

const SIGNATURE = 'signed-by-the-stand-in'

const stopReason = ({ reason }: Ending) =>
  ({ stop: 'end_turn', 'tool-calls': 'tool_use', length: 'max_tokens', 'content-filter': 'refusal' })[reason]

const usage = ({ inputTokens, outputTokens }: Ending) => ({ input_tokens: inputTokens, output_tokens: outputTokens })

/** The format has no pictures in answers. */
function blockOf(part: AnswerPart): { type: string } & Record<string, unknown> {
  if (part.type === 'reasoning') return { type: 'thinking', thinking: part.text, signature: SIGNATURE }
  if (part.type === 'text') return { type: 'text', text: part.text }
  if (part.type === 'picture') return { type: 'text', text: `![](data:${part.mediaType};base64,${part.base64})` }
  return { type: 'tool_use', id: part.id, name: part.name, input: readInput(part.input) }
}

function readInput(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return {} // A call with broken input has none in an answer that is sent whole.
  }
}
