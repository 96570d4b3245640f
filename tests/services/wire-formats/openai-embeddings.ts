import { openAIChat } from './openai-chat'
import { asText, type WireFormat } from './wire-format'

const DIMENSION = 256

/** Texts with the same words get vectors that are near each other, as long as the same model makes them. */
export const openAIEmbeddings: WireFormat = {
  ...openAIChat,
  speaks: path => path.endsWith('/embeddings'),

  read: (_path, body) => ({
    modelId: asText(body.model),
    stream: false,
    messages: [],
    toolNames: [],
    embeds: [body.input].flat().map(asText),
  }),

  whole: ({ modelId, embeds = [] }) => ({
    object: 'list',
    model: modelId,
    data: embeds.map((text, index) => ({ object: 'embedding', index, embedding: vectorOf(text, modelId) })),
    usage: { prompt_tokens: embeds.length, total_tokens: embeds.length },
  }),
}

function vectorOf(text: string, modelId: string): number[] {
  const vector = new Array<number>(DIMENSION).fill(0)
  for (const word of text.toLowerCase().match(/[\p{L}\d]+/gu) ?? []) {
    let hash = 0
    for (const unit of `${modelId} ${word}`) hash = Math.imul(hash ^ unit.charCodeAt(0), 0x01000193)
    const place = (hash >>> 8) % DIMENSION
    vector[place] = (vector[place] ?? 0) + word.length // long words say more
  }
  return vector
}
