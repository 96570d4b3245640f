// A chat is stored as one JSON text, yet a write changes only a message or two of it. So page and storage worker take
// the record apart: every message is a piece with a number, and so is every part of a long reply. The page sends the
// text of new pieces only, and the worker, which keeps the others, puts the whole text together. A long chat that is
// read comes in pieces too, so that the page never stands still over it.

/** So much text passes between page and worker in well under a frame. */
export const PART_CHARACTERS = 100_000

/** Replies with more parts than this, as agents write them, are taken apart as well. */
const LONG_REPLY = 8

/** JSON text; one that holds lists of pieces stands as the texts around them. */
export type PieceText = string | { around: string[]; lists: number[][] }

/** A piece under its number, which no other piece ever gets. A long text comes in parts, each with its place in it. */
export type NumberedPiece = [number: number, text: PieceText, start: number]

/** The pieces that have been taken out of a record so far. */
export type PieceNumbers = WeakMap<object, number>

type Steps<Result> = Generator<NumberedPiece, Result>

/**
 * Gives out each piece that is new, and in the end the text of the value without its pieces. Whoever has other things
 * to do can let it wait at any piece. So the value must never change in place, and is frozen on the way.
 */
export function* takeApart(value: unknown, numbers: PieceNumbers): Steps<PieceText> {
  const taken: object[][] = []
  const text = JSON.stringify(value, (name, part: unknown) => {
    if (name !== 'messages' || !isListOfObjects(part)) return part
    taken.push(part)
    return GAP
  })
  if (taken.length === 0) return text

  const lists: number[][] = []
  for (const messages of taken) lists.push(yield* numberPieces(messages, numbers, takeMessageApart))
  return { around: text.split(GAP_TEXT), lists }
}

export function lengthOf([, text]: NumberedPiece): number {
  return typeof text === 'string' ? text.length : 0
}

/** Keeps a piece, or the next part of it; without the parts before, which a worker that has ended took with it, none. */
export function keepPiece(pieces: Map<number, PieceText>, [number, text, start]: NumberedPiece): void {
  const before = start === 0 ? '' : pieces.get(number)
  if (typeof text !== 'string') pieces.set(number, text)
  else if (typeof before === 'string' && before.length === start) pieces.set(number, before + text)
  else pieces.delete(number)
}

/** The whole JSON text. `textOf` throws for a piece that is not there. */
export function putTogether(text: PieceText, textOf: (piece: number) => PieceText): string {
  if (typeof text === 'string') return text
  let whole = text.around[0] ?? ''
  text.lists.forEach((list, index) => {
    whole += `[${list.map(piece => putTogether(textOf(piece), textOf)).join()}]${text.around[index + 1]}`
  })
  return whole
}

/** A record that arrives in pieces. */
export class ArrivingRecord {
  /** To be used for the record's next write. */
  readonly numbers: PieceNumbers = new WeakMap()
  private readonly pieces = new Map<number, unknown>()
  private latest: NumberedPiece | undefined

  add(piece: NumberedPiece): void {
    const [number, text] = piece
    if (this.latest?.[0] !== number) {
      this.readLatest()
      this.latest = piece
    } else {
      this.latest = [number, `${this.latest[1]}${text}`, 0]
    }
  }

  finish(record: PieceText): unknown {
    this.readLatest()
    return this.read(record)
  }

  private readLatest(): void {
    if (!this.latest) return
    const [number, text] = this.latest
    const piece = this.read(text)
    if (typeof piece === 'object' && piece !== null) this.numbers.set(Object.freeze(piece), number)
    this.pieces.set(number, piece)
  }

  private read(text: PieceText): unknown {
    if (typeof text === 'string') return JSON.parse(text)
    const lists = text.lists.map(list => Object.freeze(list.map(number => this.pieces.get(number)))).values()
    return JSON.parse(text.around.join(GAP_TEXT), (_, value) => (value === GAP ? lists.next().value : value))
  }
}

function* takeMessageApart(message: { contentParts?: unknown }, numbers: PieceNumbers): Steps<PieceText> {
  const { contentParts } = message
  if (!isListOfObjects(contentParts) || contentParts.length <= LONG_REPLY) {
    Object.freeze(contentParts)
    return JSON.stringify(message)
  }
  const text = JSON.stringify({ ...message, contentParts: GAP })
  return { around: text.split(GAP_TEXT), lists: [yield* numberPieces(contentParts, numbers, writePart)] }
}

// biome-ignore lint/correctness/useYield: a part is written in one go
function* writePart(part: object): Steps<PieceText> {
  return JSON.stringify(part)
}

function* numberPieces(
  pieces: readonly object[],
  numbers: PieceNumbers,
  takePieceApart: (piece: object, numbers: PieceNumbers) => Steps<PieceText>,
): Steps<number[]> {
  const listed: number[] = []
  for (const piece of Object.freeze(pieces)) {
    let number = numbers.get(piece)
    if (number === undefined) {
      const text = yield* takePieceApart(Object.freeze(piece), numbers)
      lastNumber += STEP
      number = lastNumber
      numbers.set(piece, number)
      if (typeof text !== 'string') yield [number, text, 0]
      else {
        for (let start = 0; start < text.length; start += PART_CHARACTERS) {
          yield [number, text.slice(start, start + PART_CHARACTERS), start]
        }
      }
    }
    listed.push(number)
  }
  return listed
}

function isListOfObjects(part: unknown): part is object[] {
  return Array.isArray(part) && part.every(item => typeof item === 'object' && item !== null)
}

/** Random, so that no stored text can pass for it. */
const GAP = crypto.randomUUID()
const GAP_TEXT = JSON.stringify(GAP)

/** Page and worker number their pieces for themselves: one upwards, the other downwards. */
const STEP = 'document' in globalThis ? 1 : -1
let lastNumber = 0
