import type { TextPieces } from './text-pieces'

/** Writes one sheet: its name, then a line for each row, with tabs between the columns. One without values is left out. */
export class SheetText {
  private isNamed = false
  private column = 0
  private hasValues = false

  constructor(
    private readonly text: TextPieces,
    private readonly name: string,
  ) {}

  /** Columns count from 0, and come in their order. */
  add(column: number, value: string): void {
    if (!value) return
    if (!this.isNamed) {
      this.text.break('\n')
      this.text.add(this.name)
      this.text.break('\n')
      this.isNamed = true
    }
    this.text.break('\t'.repeat(Math.max(0, column - this.column)))
    this.text.add(value.replace(/[\t\r\n]+/g, ' '))
    this.column = column
    this.hasValues = true
  }

  endRow(): void {
    if (this.hasValues) this.text.break('\n')
    this.column = 0
    this.hasValues = false
  }
}
