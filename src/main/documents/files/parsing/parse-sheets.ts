/*
 * Streams the sheets of content.xml into text, one row at a time. Cells collect their paragraphs
 * and wait in a row until its closing tag, when the row is written as often as its opening tag
 * said. The handlers share this state, so it relies on the tags coming in document order.
 */
import type { Archive } from './archive'
import { localName } from './running-text'
import { SheetText } from './sheet-text'
import type { TextPieces } from './text-pieces'

const IGNORED = new Set(['annotation', 'shapes', 'tracked-changes'])

/** The sheets of an OpenDocument file. Of equal cells and rows that follow each other one is written, with their number. */
export async function parseSheets(archive: Archive, text: TextPieces): Promise<void> {
  let sheet = new SheetText(text, '')
  let row: { value: string; repeats: number }[] = []
  let rowRepeats = 1
  let cell = { value: '', repeats: 1 }
  let ignored = 0
  let paragraphs = 0
  await archive.readXml('content.xml', {
    onopentag(name, attributes) {
      const element = localName(name)
      // Inside an ignored element each opening tag counts up and each closing tag down, so reading
      // resumes when the outermost one closes.
      if (ignored || IGNORED.has(element)) ignored++
      else if (element === 'table') sheet = new SheetText(text, attributes['table:name'] ?? '')
      else if (element === 'table-row') rowRepeats = Number(attributes['table:number-rows-repeated'] ?? 1)
      else if (isCell(element)) cell = { value: '', repeats: Number(attributes['table:number-columns-repeated'] ?? 1) }
      else if (element === 'p' && paragraphs++ === 0 && cell.value) cell.value += '\n'
    },
    ontext(characters) {
      // Blanks between the tags lie outside paragraphs, and would make empty cells look filled.
      if (paragraphs && !ignored) cell.value += characters
    },
    onclosetag(name) {
      const element = localName(name)
      if (ignored) ignored--
      else if (element === 'p') paragraphs--
      else if (isCell(element)) row.push(cell)
      else if (element === 'table-row') {
        // Rows without a value are dropped before they are repeated: an empty rest of 1048574 rows
        // costs nothing.
        if (row.some(({ value }) => value)) for (let count = 0; count < rowRepeats; count++) addRow(sheet, row)
        row = []
      }
    },
  })
}

const isCell = (element: string) => element === 'table-cell' || element === 'covered-table-cell'

/**
 * Empty cells just move the column on. With "0" twice, one empty cell and "a", the values go to
 * columns 0, 1 and 3.
 */
function addRow(sheet: SheetText, row: readonly { value: string; repeats: number }[]): void {
  let column = 0
  for (const { value, repeats } of row) {
    if (value) for (let count = 0; count < repeats; count++) sheet.add(column + count, value)
    column += repeats
  }
  sheet.endRow()
}
