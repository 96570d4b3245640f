// A chat is stored as one JSON text, yet a write changes only a message or two of it. So the page takes the
// record apart: every message, and every part of one, is a piece with a number. It sends the text of new pieces
// only, and the storage worker, which keeps the others, puts the whole text together.

/** JSON text; one that holds lists of pieces stands as the texts around them. */
export type PieceText = string | { around: string[]; lists: number[][] }

/** A piece whose text has yet to be sent. */
export interface FreshPiece {
  number: number
  piece: object
}

const PIECE_LISTS = new Set(['messages', 'contentParts'])

export class PieceNumbers {
  #numbers = new WeakMap<object, number>()
  #last = 0

  /** The text of a value without its pieces; those that never had a number get one and are added to `fresh`. */
  takeApart(value: unknown, fresh: FreshPiece[]): PieceText {
    const lists: number[][] = []
    const text = JSON.stringify(value, (name, part: unknown) => {
      if (!PIECE_LISTS.has(name) || !isListOfObjects(part)) return part
      // A piece that changed in place would never be written again: such code shall fail where it stands.
      Object.freeze(part)
      lists.push(part.map(piece => this.#numberOf(piece, fresh)))
      return GAP
    })
    return lists.length === 0 ? text : { around: text.split(GAP_TEXT), lists }
  }

  #numberOf(piece: object, fresh: FreshPiece[]): number {
    const known = this.#numbers.get(piece)
    if (known !== undefined) return known
    Object.freeze(piece)
    this.#last += 1
    this.#numbers.set(piece, this.#last)
    fresh.push({ number: this.#last, piece })
    return this.#last
  }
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

function isListOfObjects(part: unknown): part is object[] {
  return Array.isArray(part) && part.every(item => typeof item === 'object' && item !== null)
}

/** Random, so that no stored text can pass for it. */
const GAP = crypto.randomUUID()
const GAP_TEXT = JSON.stringify(GAP)
