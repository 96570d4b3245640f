import { isRecord } from '../../../shared/records'

const SLICE_MILLISECONDS = 4
/** So much passes the bridge in well under a frame. */
const PART_BYTES = 256 * 1024

/**
 * The JSON text of a record, in UTF-8 and in parts. A long chat takes many turns, and whatever people do in the page comes
 * before the next one.
 */
export async function writeJson(value: unknown): Promise<Uint8Array<ArrayBuffer>[]> {
  const encoder = new TextEncoder()
  const parts: Uint8Array<ArrayBuffer>[] = []
  let text = ''
  const addPart = () => {
    const bytes = encoder.encode(text)
    for (let start = 0; start < bytes.length; start += PART_BYTES) parts.push(bytes.subarray(start, start + PART_BYTES))
    text = ''
  }
  let end = performance.now() + SLICE_MILLISECONDS
  for (const piece of listPieces(value)) {
    text += piece
    if (text.length >= PART_BYTES) addPart()
    if (performance.now() < end) continue
    await scheduler.postTask(() => {}, { priority: 'background' })
    end = performance.now() + SLICE_MILLISECONDS
  }
  addPart()
  return parts
}

export const sizeOf = (parts: readonly Uint8Array<ArrayBuffer>[]) => parts.reduce((sum, part) => sum + part.length, 0)

/** Random, so that no text can pass for it. */
const GAP = crypto.randomUUID()

/** Each message is a piece. */
function* listPieces(value: unknown): Generator<string> {
  const lists: object[][] = []
  const text = JSON.stringify(value, (name, part: unknown) => {
    if (name !== 'messages' || !Array.isArray(part) || !part.every(isRecord)) return part
    lists.push(part)
    return GAP
  })
  for (const [index, around] of text.split(`"${GAP}"`).entries()) {
    yield around
    const list = lists[index]
    if (!list) continue
    for (const [place, message] of list.entries()) yield (place === 0 ? '[' : ',') + JSON.stringify(message)
    yield list.length === 0 ? '[]' : ']'
  }
}
