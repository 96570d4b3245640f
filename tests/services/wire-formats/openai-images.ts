/*
 * Reads an image request as one user message plus the count and size wanted, and answers with
 * base64 pictures. Pictures among the given parts are used as they are; without them, placeholders
 * are drawn from the prompt.
 */
import { drawPicture } from '../draw-picture'
import { openAIChat } from './openai-chat'
import { asList, asText, type WireFormat } from './wire-format'

/** Pictures for a prompt alone, or for one with pictures to go by, which come as a form. */
export const openAIImages: WireFormat = {
  ...openAIChat,
  speaks: path => /\/images\/(?:generations|edits)$/.test(path),

  read: (_path, body) => ({
    modelId: asText(body.model),
    stream: false,
    messages: [{ role: 'user', text: asText(body.prompt), pictures: asList(body['image[]'] ?? body.image).length }],
    toolNames: [],
    paints: { count: Number(body.n ?? 1), size: asText(body.size) },
  }),

  whole({ messages, paints: { count = 1, size = '' } = {} }, parts) {
    const scripted = parts.flatMap(part => (part.type === 'picture' ? part.base64 : []))
    // '512x256' gives width 512 and height 256. A missing size or a word such as 'auto' falls back
    // to 1024 by 1024.
    const [width, height] = /^\d+x\d+$/.test(size) ? size.split('x').map(Number) : [1024, 1024]
    const draw = (_: unknown, index: number) => drawPicture(`${messages[0]?.text} ${index}`, width, height)
    // Scripted pictures win, even if their number differs from the count asked for.
    const pictures = scripted.length ? scripted : Array.from({ length: count }, draw)
    return { created: Math.floor(Date.now() / 1000), data: pictures.map(b64_json => ({ b64_json })) }
  },
}
