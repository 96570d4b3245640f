/*
 * Turns a workbook into text in several passes over its XML parts. The main part lists the sheets,
 * and its relationships lead from their ids to paths. Shared texts and number styles are read
 * before any sheet, because cells refer to both by position. Each sheet then streams through
 * `readSheet`, which finds a cell's column and raw value, has `show` make it readable and passes
 * it to a `SheetText`; all of these write into the one `TextPieces`.
 */
import type { Archive } from './archive'
import { findMainPart, readRelationships } from './relationships'
import { localName } from './running-text'
import { readNumberStyles, showNumber } from './sheet-numbers'
import { SheetText } from './sheet-text'
import type { TextPieces } from './text-pieces'

/** The sheets of a workbook, in the order of their tabs. */
export async function parseWorkbook(archive: Archive, text: TextPieces): Promise<void> {
  const main = await findMainPart(archive)
  const parts = await readRelationships(archive, main)
  const sheets: { name: string; path: string }[] = []
  let startsIn1904 = false
  await archive.readXml(main, {
    onopentag(name, attributes) {
      const element = localName(name)
      if (element === 'workbookPr') startsIn1904 = /^(1|true)$/.test(attributes.date1904 ?? '')
      // A sheet whose id matches no relationship is left out.
      const part = element === 'sheet' && parts.find(({ id }) => id === attributes['r:id'])
      if (part) sheets.push({ name: attributes.name ?? '', path: part.path })
    },
  })
  const pathOf = (type: string) => parts.find(part => part.type === type && archive.has(part.path))?.path
  const texts = await readSharedTexts(archive, pathOf('sharedStrings'))
  const styles = await readNumberStyles(archive, pathOf('styles'))
  for (const { name, path } of sheets) {
    await readSheet(archive, path, new SheetText(text, name), (type, value, style) => {
      // A position outside the list gives '', which `SheetText` skips.
      if (type === 's') return texts[Number(value)] ?? ''
      if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE'
      // A style beyond the list is undefined, and `showNumber` then takes it for a plain number.
      if (type === 'n') return showNumber(value, styles[style], startsIn1904)
      return value
    })
  }
}

/** Texts stand in a list of their own, and the cells hold their numbers. */
async function readSharedTexts(archive: Archive, path: string | undefined): Promise<string[]> {
  const texts: string[] = []
  let text = ''
  const characters = cellCharacters(piece => {
    text += piece
  })
  if (path) {
    await archive.readXml(path, {
      ...characters,
      // Replaces the handler spread in above, so that one has to be called here to end the text.
      onclosetag(name) {
        characters.onclosetag(name)
        if (localName(name) !== 'si') return
        // Empty texts are pushed too, or every later position would be off by one.
        texts.push(text)
        text = ''
      },
    })
  }
  return texts
}

/** `show` makes what people see of a cell's type, value and style. */
async function readSheet(
  archive: Archive,
  path: string,
  sheet: SheetText,
  show: (type: string, value: string, style: number) => string,
): Promise<void> {
  let column = -1
  let cell: Record<string, string> = {}
  let value = ''
  const characters = cellCharacters(piece => {
    value += piece
  })
  await archive.readXml(path, {
    ...characters,
    onopentag(name, attributes) {
      if (localName(name) !== 'c') return
      cell = attributes
      value = ''
      // A cell may lack its place and then follows the one before: after "C5" (column 2) comes 3,
      // and the first in a row gets -1 + 1 = 0.
      column = cell.r ? columnOf(cell.r) : column + 1
    },
    onclosetag(name) {
      characters.onclosetag(name)
      const element = localName(name)
      if (element === 'c' && value) sheet.add(column, show(cell.t ?? 'n', value, Number(cell.s ?? 0)))
      if (element !== 'row') return
      sheet.endRow()
      column = -1
    },
  })
}

/** Hands out the characters of values and texts, but not those that tell how a Japanese text is read aloud. */
function cellCharacters(take: (characters: string) => void) {
  let isText = false
  let isReading = false
  return {
    onopentagname(name: string) {
      const element = localName(name)
      if (element === 'rPh') isReading = true
      // Judged anew at each opening tag, so a formula in `f` is passed over, as is a `t` inside
      // `rPh`.
      isText = !isReading && (element === 't' || element === 'v')
    },
    ontext(characters: string) {
      if (isText) take(characters)
    },
    onclosetag(name: string) {
      if (localName(name) === 'rPh') isReading = false
      isText = false
    },
  }
}

/** "AB12" stands in column 27; the first one is 0. */
function columnOf(place: string): number {
  let column = 0
  // "AB12" gives 1 for A, then 1 * 26 + 2 = 28 for B, and 27 once counted from 0. A place without
  // leading capitals counts as column A.
  for (const letter of place.match(/^[A-Z]{1,3}/)?.[0] ?? 'A') column = column * 26 + letter.charCodeAt(0) - 64
  return column - 1
}
