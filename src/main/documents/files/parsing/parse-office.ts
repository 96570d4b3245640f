// The texts of office documents, in the order in which people read them.
import { extname } from 'node:path'
import { Archive } from './archive'
import { parseSheets } from './parse-sheets'
import { parseWorkbook } from './parse-workbook'
import { findMainPart, readRelationships } from './relationships'
import { runningText } from './running-text'
import { TextPieces } from './text-pieces'

/** By the ending of the file's name. */
const parsers: Readonly<Record<string, (archive: Archive, text: TextPieces) => Promise<void>>> = {
  '.docx': parseDocument,
  '.pptx': parsePresentation,
  '.xlsx': parseWorkbook,
  '.odt': parseOpenDocument,
  '.odp': parseOpenDocument,
  '.ods': parseSheets,
}

/**
 * Picks the parser by the ending in lower case, so a.DOCX is read like a.docx. The parsers return
 * nothing and write into the one TextPieces; an ending that the table lacks leaves it empty.
 */
export function parseOffice(path: string): Promise<string> {
  return Archive.use(path, async archive => {
    const text = new TextPieces()
    await parsers[extname(path).toLowerCase()]?.(archive, text)
    return text.toString()
  })
}

async function parseDocument(archive: Archive, text: TextPieces): Promise<void> {
  const main = await findMainPart(archive)
  // Footnotes and endnotes are parts of their own. Read after the main part, they don't interrupt
  // its sentences.
  const notes = (await readRelationships(archive, main)).filter(
    ({ type }) => type === 'footnotes' || type === 'endnotes',
  )
  for (const part of [main, ...notes.map(({ path }) => path)]) {
    await archive.readXml(part, runningText(text, ['t']))
  }
}

/** The names of the files don't tell the order of the slides. */
async function parsePresentation(archive: Archive, text: TextPieces): Promise<void> {
  const main = await findMainPart(archive)
  // The presentation lists its slides by relationship id, so the paths are collected first and
  // looked up while that list is read.
  const slides = new Map((await readRelationships(archive, main)).map(({ id, path }) => [id, path]))
  const order: string[] = []
  await archive.readXml(main, {
    onopentag(name, attributes) {
      if (name.endsWith('sldId')) order.push(slides.get(attributes['r:id'] ?? '') ?? '')
    },
  })
  for (const slide of order) {
    // The notes are found through the slide itself, and added before the break so that they stay
    // with it.
    const notes = (await readRelationships(archive, slide)).filter(({ type }) => type === 'notesSlide')
    for (const part of [slide, ...notes.map(({ path }) => path)]) {
      await archive.readXml(part, runningText(text, ['t']))
    }
    text.break('\n')
  }
}

async function parseOpenDocument(archive: Archive, text: TextPieces): Promise<void> {
  // A note stands inside the paragraph that refers to it. Gathered apart, it comes after the whole
  // text instead of splitting the sentence around it.
  const notes = new TextPieces()
  await archive.readXml('content.xml', runningText(text, ['p', 'h'], notes))
  text.add(notes.toString())
}
