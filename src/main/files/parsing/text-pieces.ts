/** No chat could use more, and few numbers in a spreadsheet can repeat one text until it fills any memory. */
const MAX_LENGTH = 50_000_000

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
    if (this.length > MAX_LENGTH) throw new Error('The file holds more text than can be read')
    this.pieces.push(text)
  }
}
