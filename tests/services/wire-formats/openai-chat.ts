/*
 * Translates chat completion requests and answers, streamed or whole. In a stream, every part
 * becomes a chunk with a delta, and the closure holds just the running number of tool calls. The
 * end sends the finish reason, then the usage either in that same chunk or in a separate one, and
 * last the [DONE] line. The embeddings and images formats spread this object and replace what
 * differs, so a change to a member they keep changes them too.
 */
import {
  type AnswerPart,
  type AskedMessage,
  asList,
  asText,
  dataFrame,
  type Ending,
  type WireFormat,
} from './wire-format'

export const openAIChat: WireFormat = {
  speaks: path => path.endsWith('/chat/completions'),

  // Message content may be a plain string or a list of parts. A list makes asText return an empty
  // string, which leads on to joining the text of its parts.
  read: (_path, body) => ({
    modelId: asText(body.model),
    stream: body.stream === true,
    messages: asList(body.messages).map(({ role, content }) => ({
      role: role === 'developer' ? 'system' : (role as AskedMessage['role']),
      text:
        asText(content) ||
        asList(content)
          .map(part => asText(part.text))
          .filter(Boolean)
          .join('\n'),
      pictures: asList(content).filter(part => part.type === 'image_url').length,
    })),
    toolNames: asList(body.tools).map(tool => asText((tool.function as { name?: unknown })?.name)),
    wantsUsageApart: (body.stream_options as { include_usage?: unknown } | undefined)?.include_usage === true,
  }),

  stream({ modelId, wantsUsageApart }) {
    // Counts over the whole stream, so that clients can tell parallel calls apart: the first gets
    // index 0, the second 1.
    let toolCalls = 0
    // The extra fields are spread last so that they can replace earlier ones; the end relies on
    // this to empty the choices of the usage chunk.
    const chunk = (delta: object, finish: string | null = null, more: object = {}) =>
      dataFrame({
        id: 'chatcmpl-local',
        object: 'chat.completion.chunk',
        created: 1_700_000_000,
        model: modelId,
        choices: [{ index: 0, delta, finish_reason: finish }],
        ...more,
      })
    return {
      begin: () => chunk({ role: 'assistant', content: '' }),
      part: part =>
        chunk(part.type === 'tool-call' ? { tool_calls: [toolCall(part, toolCalls++)] } : content(part, modelId)),
      error: (status, message) => dataFrame(openAIChat.error(status, message)),
      end(ending) {
        const told = { usage: usage(ending) }
        // Usage is told exactly once: in the finishing chunk by default, or in a chunk without
        // choices after it when the request set include_usage.
        const last = chunk({}, finishReason(ending), wantsUsageApart ? {} : told)
        return `${last}${wantsUsageApart ? chunk({}, null, { ...told, choices: [] }) : ''}data: [DONE]\n\n`
      },
    }
  },

  whole({ modelId }, parts, ending) {
    // Filtering comes before mapping, so the index counts tool calls alone. For text, call, call
    // the calls get 0 and 1, as they do in a stream.
    const toolCalls = parts.filter(part => part.type === 'tool-call').map(toolCall)
    return {
      id: 'chatcmpl-local',
      object: 'chat.completion',
      created: 1_700_000_000,
      model: modelId,
      choices: [
        {
          index: 0,
          message: {
            role: 'assistant',
            content: joined(parts, 'text'),
            ...(joined(parts, 'reasoning') && { reasoning_content: joined(parts, 'reasoning') }),
            ...(toolCalls.length && { tool_calls: toolCalls }),
          },
          finish_reason: finishReason(ending),
        },
      ],
      usage: usage(ending),
    }
  },

  error: (status, message) => ({ error: { message, type: 'error', code: status } }),
}

/**
 * Replaces the first hyphen only, which is enough as no reason has more than one: 'tool-calls'
 * becomes 'tool_calls'.
 */
const finishReason = ({ reason }: Ending) => reason.replace('-', '_')

const usage = ({ inputTokens, outputTokens }: Ending) => ({
  prompt_tokens: inputTokens,
  completion_tokens: outputTokens,
  total_tokens: inputTokens + outputTokens,
})

const toolCall = ({ id, name, input }: Extract<AnswerPart, { type: 'tool-call' }>, index: number) => ({
  index,
  id,
  type: 'function',
  function: { name, arguments: input },
})

/** The format has no pictures in answers; services that paint send them as Markdown. */
function content(part: Exclude<AnswerPart, { type: 'tool-call' }>, modelId: string) {
  if (part.type === 'picture') return { content: `![](data:${part.mediaType};base64,${part.base64})` }
  if (part.type === 'text') return { content: part.text }
  // Mistral sends thoughts among the text, and others name them in one of two ways.
  if (/^(magi|mi)stral/.test(modelId)) {
    return { content: [{ type: 'thinking', thinking: [{ type: 'text', text: part.text }] }] }
  }
  return { reasoning_content: part.text, reasoning: part.text }
}

/**
 * Gathers one type across the whole answer, even where other parts stand between the pieces. An
 * empty result for reasoning makes whole leave that field out.
 */
const joined = (parts: AnswerPart[], type: 'text' | 'reasoning') =>
  parts.map(part => (part.type === type ? part.text : '')).join('')
