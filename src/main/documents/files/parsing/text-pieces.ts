/** As long as the largest file that people can attach. A small one may say one text over and over. */
const MAX_LENGTH = 50 * 1024 * 1024

export function assertReadable(length: number): void {
  if (length > MAX_LENGTH) throw new Error('The file holds more text than can be read')
}

/** Collects a long text, and what stands between its pieces: breaks at the start and the end come to nothing. */
export class TextPieces {
  private readonly pieces: string[] = []
  private length = 0
  private breaks = ''

  add(text: string): void {
    if (!text) return
    if (this.length) this.push(this.breaks)
    this.breaks = ''
    this.push(text)
  }

  break(characters: string): void {
    this.breaks += characters
  }

  /** Ends a cell or a row of a table: the break that its last paragraph or cell has left gives way. */
  breakInstead(last: string, characters: string): void {
    if (this.breaks.endsWith(last)) this.breaks = this.breaks.slice(0, -last.length)
    this.breaks += characters
  }

  toString(): string {
    return this.pieces.join('')
  }

  private push(text: string): void {
    this.length += text.length
    assertReadable(this.length)
    this.pieces.push(text)
  }
}
