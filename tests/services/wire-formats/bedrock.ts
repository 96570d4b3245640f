/*
 * Reads Converse requests into the common AskedFor shape and writes answers either as one JSON
 * object or as a run of binary frames. The stream writer keeps the index and type of the open
 * content block in its closure, so each answer needs a writer of its own, and parts must arrive in
 * order with the ending last. Ordinary frames go through event, which adds the usual headers;
 * errors call frame directly with exception headers. Both end up as length-prefixed bytes guarded
 * by two CRC-32 checksums.
 */
import { crc32 } from 'node:zlib'
import {
  type AnswerPart,
  type AskedMessage,
  asList,
  asText,
  type Ending,
  joinPieces,
  type RequestBody,
  type WireFormat,
} from './wire-format'

/** Converse, whose streams are binary. The model stands in the path. */
export const bedrock: WireFormat = {
  speaks: path => /\/model\/[^/]+\/converse(-stream)?$/.test(path),

  read(path, body) {
    const { tools } = (body.toolConfig ?? {}) as { tools?: unknown }
    const messages = asList(body.messages).flatMap<AskedMessage>(({ role, content }) => {
      const blocks = asList(content)
      const results = blocks.flatMap(block => (block.toolResult ? [block.toolResult as RequestBody] : []))
      // A message that carries tool results becomes one tool message per result, so two results
      // give two entries. Any text or images beside them are dropped.
      if (results.length) return results.map(result => ({ role: 'tool', text: joinTexts(result.content), pictures: 0 }))
      const pictures = blocks.filter(block => block.image).length
      return [{ role: role as AskedMessage['role'], text: joinTexts(blocks), pictures }]
    })
    const system = joinTexts(body.system)
    return {
      modelId: decodeURIComponent(/\/model\/([^/]+)/.exec(path)?.[1] ?? ''),
      stream: path.endsWith('-stream'),
      messages: system ? [{ role: 'system', text: system, pictures: 0 }, ...messages] : messages,
      toolNames: asList(tools).map(tool => asText((tool.toolSpec as RequestBody | undefined)?.name)),
    }
  },

  stream() {
    // Raised before each new block, so the first block gets 0.
    let index = -1
    let open: AnswerPart['type'] | undefined
    // Gives a list so that callers can spread nothing when no block is open. It must run before
    // the index is raised, since the stop frame names the block that is ending.
    const close = () => (open ? [event('contentBlockStop', { contentBlockIndex: index })] : [])
    return {
      begin: () => event('messageStart', { role: 'assistant' }),
      part(part) {
        const frames: Uint8Array[] = []
        // Text goes on in the open block while the type stays the same, but every tool call opens
        // a block of its own, even right after another. Text, text, call, call gives the indexes
        // 0, 0, 1, 2. Only tool calls get a start frame; for other types the first delta opens the
        // block.
        if (part.type === 'tool-call' || open !== part.type) {
          frames.push(...close())
          index++
          open = part.type
          if (part.type === 'tool-call') {
            const start = { toolUse: { toolUseId: part.id, name: part.name } }
            frames.push(event('contentBlockStart', { contentBlockIndex: index, start }))
          }
        }
        frames.push(event('contentBlockDelta', { contentBlockIndex: index, delta: deltaOf(part) }))
        return Buffer.concat(frames)
      },
      error: (status, message) =>
        frame(
          { ':message-type': 'exception', ':exception-type': EXCEPTIONS[status] ?? 'internalServerException' },
          { message },
        ),
      end: ending =>
        Buffer.concat([
          ...close(),
          event('messageStop', { stopReason: stopReason(ending) }),
          event('metadata', { usage: usage(ending) }),
        ]),
    }
  },

  whole: (_asked, parts, ending) => ({
    output: { message: { role: 'assistant', content: joinPieces(parts).map(contentOf) } },
    stopReason: stopReason(ending),
    usage: usage(ending),
  }),

  error: (_status, message) => ({ message }),
}

const EXCEPTIONS: Record<number, string> = { 429: 'throttlingException', 503: 'serviceUnavailableException' }

/**
 * Blocks with neither text nor JSON are filtered out, so they leave no blank lines. A missing list
 * gives an empty string, which is how read knows to add no system message.
 */
const joinTexts = (blocks: unknown) =>
  asList(blocks)
    .map(block => asText(block.text) || (block.json ? JSON.stringify(block.json) : ''))
    .filter(Boolean)
    .join('\n')

function deltaOf(part: AnswerPart) {
  if (part.type === 'tool-call') return { toolUse: { input: part.input } }
  if (part.type === 'reasoning') return { reasoningContent: { text: part.text } }
  return { text: part.type === 'text' ? part.text : '' }
}

/**
 * A whole answer holds the tool input as an object, whereas deltaOf passes it on as a string. The
 * input must therefore be valid JSON here, or the parse throws.
 */
function contentOf(part: AnswerPart) {
  if (part.type === 'tool-call')
    return { toolUse: { toolUseId: part.id, name: part.name, input: JSON.parse(part.input) } }
  if (part.type === 'reasoning') return { reasoningContent: { reasoningText: { text: part.text } } }
  return { text: part.type === 'text' ? part.text : '' }
}

const stopReason = ({ reason }: Ending) =>
  ({ stop: 'end_turn', 'tool-calls': 'tool_use', length: 'max_tokens', 'content-filter': 'content_filtered' })[reason]

const usage = ({ inputTokens, outputTokens }: Ending) => ({
  inputTokens,
  outputTokens,
  totalTokens: inputTokens + outputTokens,
})

const event = (type: string, data: object) =>
  frame({ ':message-type': 'event', ':event-type': type, ':content-type': 'application/json' }, data)

/** Lengths and a checksum of these, the headers, the data, and a checksum of all. */
function frame(headers: Record<string, string>, data: object): Uint8Array {
  // Each header is a length byte, the name, a type byte, a two-byte value length and the value.
  // ':message-type' with 'event' takes 1 + 13 + 3 + 5 = 22 bytes. Lengths are counted in
  // characters, which equals bytes only while names and values are ASCII.
  const head = Buffer.concat(
    Object.entries(headers).flatMap(([name, value]) => {
      const length = Buffer.alloc(3)
      length.writeUInt8(7) // a text
      length.writeUInt16BE(value.length, 1)
      return [Buffer.from([name.length]), Buffer.from(name), length, Buffer.from(value)]
    }),
  )
  const payload = Buffer.from(JSON.stringify(data))
  // The 16 covers the two lengths and the two checksums, four bytes each. With 100 bytes of
  // headers and 20 of payload, the total says 136.
  const lengths = Buffer.concat([numberOf(head.length + payload.length + 16), numberOf(head.length)])
  // The first checksum covers just the eight length bytes. The last one covers all that stands
  // before it, the first checksum included, so it has to be computed at the end.
  const message = Buffer.concat([lengths, numberOf(crc32(lengths)), head, payload])
  return Buffer.concat([message, numberOf(crc32(message))])
}

function numberOf(value: number): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32BE(value)
  return bytes
}
