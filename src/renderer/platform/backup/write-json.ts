import { isRecord } from '../../../shared/records'

const SLICE_MILLISECONDS = 4
const PART_CHARACTERS = 500_000

/** The JSON text of a record. A long chat takes many turns, and whatever people do in the page comes before the next one. */
export async function writeJson(value: unknown): Promise<Blob> {
  const parts: Blob[] = []
  let text = ''
  let end = performance.now() + SLICE_MILLISECONDS
  for (const piece of listPieces(value)) {
    text += piece
    if (text.length > PART_CHARACTERS) {
      parts.push(new Blob([text]))
      text = ''
    }
    if (performance.now() < end) continue
    await scheduler.postTask(() => {}, { priority: 'background' })
    end = performance.now() + SLICE_MILLISECONDS
  }
  return new Blob([...parts, text])
}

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
