/*
 * Reads prompts whose model and streaming flag come from headers, and answers with records that
 * are close to the common AnswerPart shape. A stream wraps each run of text or reasoning in start
 * and end records sharing an id, while tool calls and pictures go out as single records through
 * the same contentOf that whole answers use. The closure remembers the open run, which the end
 * must close before it sends the finish record.
 */
import {
  type AnswerPart,
  type AskedMessage,
  asList,
  asText,
  dataFrame,
  type Ending,
  joinPieces,
  type WireFormat,
} from './wire-format'

/** The SDK's own records, as a gateway takes and sends them. Model and streaming stand in the headers. */
export const sdkGateway: WireFormat = {
  speaks: path => path.endsWith('/language-model'),

  read: (_path, body, headers) => ({
    modelId: asText(headers['ai-language-model-id']),
    stream: headers['ai-language-model-streaming'] === 'true',
    messages: asList(body.prompt).map(({ role, content }) => ({
      role: role as AskedMessage['role'],
      text: asText(content) || asList(content).map(textOf).filter(Boolean).join('\n'),
      pictures: asList(content).filter(part => part.type === 'file').length,
    })),
    toolNames: asList(body.tools).map(tool => asText(tool.name)),
  }),

  stream() {
    let index = 0
    let open: 'text' | 'reasoning' | undefined
    // Names the run by the current index, so it has to be called before the index is raised for
    // the next one.
    const close = () => {
      const frame = open ? dataFrame({ type: `${open}-end`, id: String(index) }) : ''
      open = undefined
      return frame
    }
    return {
      begin: () => dataFrame({ type: 'stream-start', warnings: [] }),
      part(part) {
        if (part.type === 'tool-call' || part.type === 'picture') return close() + dataFrame(contentOf(part))
        // Pieces of the same type go on under the same id. Text, call, text gives the ids 1 and 2:
        // the call ends the first run but takes no number itself.
        const start = open === part.type ? '' : close() + dataFrame({ type: `${part.type}-start`, id: String(++index) })
        open = part.type
        return start + dataFrame({ type: `${part.type}-delta`, id: String(index), delta: part.text })
      },
      error: (status, message) => dataFrame({ type: 'error', error: { message, code: status } }),
      end: ending => close() + dataFrame({ type: 'finish', ...endOf(ending) }),
    }
  },

  whole: (_asked, parts, ending) => ({ content: joinPieces(parts).map(contentOf), ...endOf(ending), warnings: [] }),

  error: (status, message) => ({ error: { message, type: 'error', code: status } }),
}

/**
 * A tool result keeps its content under output.value. A string is taken as it is, and other values
 * are turned into JSON.
 */
function textOf(part: Record<string, unknown>): string {
  if (part.type !== 'tool-result') return asText(part.text)
  const { output } = part as { output?: { value?: unknown } }
  return typeof output?.value === 'string' ? output.value : JSON.stringify(output?.value)
}

function contentOf(part: AnswerPart) {
  if (part.type === 'picture') return { type: 'file', mediaType: part.mediaType, data: part.base64 }
  // Text and reasoning parts already have the shape the answer needs and pass through unchanged.
  if (part.type !== 'tool-call') return part
  return { type: 'tool-call', toolCallId: part.id, toolName: part.name, input: part.input }
}

const endOf = ({ reason, inputTokens, outputTokens }: Ending) => ({
  finishReason: { unified: reason, raw: reason },
  usage: { inputTokens: { total: inputTokens }, outputTokens: { total: outputTokens } },
})
