/*
 * Maps generateContent requests to the common shape and answers with candidate objects. A stream
 * sends one such object per part and a last one with no parts but the finish reason and token
 * counts; a whole answer puts everything into one. Both use partOf and candidate, so the writer
 * has no state to keep between parts.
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

export const gemini: WireFormat = {
  speaks: path => /:(streamGenerateContent|generateContent)$/.test(path),

  // The model is what stands between 'models/' and the colon, and the method after the colon
  // decides whether to stream.
  read: (path, body) => ({
    modelId: /models\/([^:/]+):/.exec(path)?.[1] ?? '',
    stream: path.endsWith(':streamGenerateContent'),
    messages: [
      ...asList([body.systemInstruction]).map(({ parts }) => messageOf('system', parts)),
      ...asList(body.contents).map(({ role, parts }) => messageOf(role === 'model' ? 'assistant' : 'user', parts)),
    ],
    toolNames: asList(body.tools)
      .flatMap(tool => asList(tool.functionDeclarations))
      .map(tool => asText(tool.name)),
  }),

  stream({ modelId }) {
    return {
      begin: () => '',
      part: part => dataFrame(candidate(modelId, [partOf(part)])),
      error: (status, message) => dataFrame(gemini.error(status, message)),
      end: ending => dataFrame(candidate(modelId, [], ending)),
    }
  },

  whole: ({ modelId }, parts, ending) => candidate(modelId, joinPieces(parts).map(partOf), ending),

  error: (status, message) => ({ error: { code: status, message, status: 'UNAVAILABLE' } }),
}

/**
 * One function response turns the whole message into a tool message, whatever role was passed in.
 * The first response found gives the text, and text parts beside it are left out.
 */
function messageOf(role: AskedMessage['role'], content: unknown): AskedMessage {
  const parts = asList(content)
  const result = parts.find(part => part.functionResponse)?.functionResponse as { response?: unknown } | undefined
  return {
    role: result ? 'tool' : role,
    text: result ? JSON.stringify(result.response) : parts.map(part => asText(part.text)).join(''),
    pictures: parts.filter(part => part.inlineData).length,
  }
}

const FINISH_REASONS = { stop: 'STOP', 'tool-calls': 'STOP', length: 'MAX_TOKENS', 'content-filter': 'SAFETY' }

/**
 * Without an ending, the spreads add nothing, so chunks in mid-stream carry neither a finish
 * reason nor usage.
 */
const candidate = (modelVersion: string, parts: object[], ending?: Ending) => ({
  modelVersion,
  candidates: [
    {
      index: 0,
      content: { role: 'model', parts },
      ...(ending && { finishReason: FINISH_REASONS[ending.reason] }),
    },
  ],
  ...(ending && {
    usageMetadata: {
      promptTokenCount: ending.inputTokens,
      candidatesTokenCount: ending.outputTokens,
      totalTokenCount: ending.inputTokens + ending.outputTokens,
    },
  }),
})

function partOf(part: AnswerPart): object {
  if (part.type === 'picture') return { inlineData: { mimeType: part.mediaType, data: part.base64 } }
  if (part.type === 'tool-call') {
    // The arguments go out as an object, so the input must be one complete JSON text; a fragment
    // would throw.
    const functionCall = { name: part.name, args: JSON.parse(part.input) }
    return { functionCall, thoughtSignature: 'signed-by-the-stand-in' }
  }
  return { text: part.text, ...(part.type === 'reasoning' && { thought: true }) }
}
