// Writes office documents and e-books for tests: what the usual programs write, cut to the bones.
import { Uint8ArrayReader, Uint8ArrayWriter, ZipWriter } from '@zip.js/zip.js'

export type ArchiveFiles = Readonly<Record<string, string | Uint8Array>>

export async function makeArchive(files: ArchiveFiles): Promise<Uint8Array> {
  const writer = new ZipWriter(new Uint8ArrayWriter())
  for (const [name, content] of Object.entries(files)) {
    await writer.add(name, new Uint8ArrayReader(typeof content === 'string' ? Buffer.from(content) : content))
  }
  return writer.close()
}

/** A text for each paragraph; one that begins with "<" stands for itself. */
export function makeDocx(paragraphs: readonly string[]): Promise<Uint8Array> {
  const body = paragraphs.map(text => {
    return text.startsWith('<') ? text : `<w:p><w:r><w:t>${escapeXml(text)}</w:t></w:r></w:p>`
  })
  return makeArchive({
    '_rels/.rels': relations(['officeDocument', 'word/document.xml']),
    'word/document.xml': `<w:document xmlns:w="w"><w:body>${body.join('')}</w:body></w:document>`,
  })
}

/** A text for each slide. Their files are numbered backwards, as after much moving about. */
export function makePptx(slides: readonly string[]): Promise<Uint8Array> {
  const paths = slides.map((_, index) => `slides/slide${slides.length - index}.xml`)
  const ids = slides.map((_, index) => `<p:sldId id="${256 + index}" r:id="rId${index}"/>`)
  const files = slides.map((text, index) => [
    `ppt/${paths[index]}`,
    `<p:sld xmlns:p="p" xmlns:a="a"><p:txBody><a:p><a:r><a:t>${escapeXml(text)}</a:t></a:r></a:p></p:txBody></p:sld>`,
  ])
  return makeArchive({
    '_rels/.rels': relations(['officeDocument', 'ppt/presentation.xml']),
    'ppt/_rels/presentation.xml.rels': relations(...paths.map(path => ['slide', path] as const)),
    'ppt/presentation.xml': `<p:presentation xmlns:p="p" xmlns:r="r"><p:sldIdLst>${ids.join('')}</p:sldIdLst></p:presentation>`,
    ...Object.fromEntries(files),
  })
}

export type Cells = readonly (readonly (string | number)[])[]

/** The rows of each sheet, by its name. `extras` are other files of the folder "xl", such as "styles.xml". */
export function makeXlsx(sheets: Readonly<Record<string, Cells>>, extras: ArchiveFiles = {}): Promise<Uint8Array> {
  const names = Object.keys(sheets)
  const entries = names.map(
    (name, index) => `<sheet name="${escapeXml(name)}" sheetId="${index + 1}" r:id="rId${index}"/>`,
  )
  const files = Object.values(sheets).map((rows, index) => [`xl/worksheets/sheet${index + 1}.xml`, makeSheet(rows)])
  const sheetParts = names.map((_, index) => ['worksheet', `worksheets/sheet${index + 1}.xml`] as const)
  const extraParts = Object.keys(extras).map(name => [name.replace('.xml', ''), name] as const)
  return makeArchive({
    '_rels/.rels': relations(['officeDocument', 'xl/workbook.xml']),
    'xl/_rels/workbook.xml.rels': relations(...sheetParts, ...extraParts),
    'xl/workbook.xml': `<workbook xmlns:r="r"><sheets>${entries.join('')}</sheets></workbook>`,
    ...Object.fromEntries(files),
    ...Object.fromEntries(Object.entries(extras).map(([name, content]) => [`xl/${name}`, content])),
  })
}

function makeSheet(rows: Cells): string {
  const lines = rows.map(cells => {
    const values = cells.map(cell =>
      typeof cell === 'number' ? `<c><v>${cell}</v></c>` : `<c t="inlineStr"><is><t>${escapeXml(cell)}</t></is></c>`,
    )
    return `<row>${values.join('')}</row>`
  })
  return `<worksheet><sheetData>${lines.join('')}</sheetData></worksheet>`
}

/** The inside of each chapter's body. Their files are numbered backwards too. */
export function makeEpub(chapters: readonly string[], head = ''): Promise<Uint8Array> {
  const files = chapters.map((body, index) => [
    `OEBPS/chapter ${chapters.length - index}.xhtml`,
    `<?xml version="1.0" encoding="UTF-8"?>\n<html xmlns="http://www.w3.org/1999/xhtml"><head>${head}</head><body>${body}</body></html>`,
  ])
  const items = chapters.map((_, index) => `<item id="c${index}" href="chapter%20${chapters.length - index}.xhtml"/>`)
  const order = chapters.map((_, index) => `<itemref idref="c${index}"/>`)
  return makeArchive({
    mimetype: 'application/epub+zip',
    'META-INF/container.xml': '<container><rootfiles><rootfile full-path="OEBPS/book.opf"/></rootfiles></container>',
    'OEBPS/book.opf': `<package xmlns:dc="dc"><metadata><dc:title>A book</dc:title></metadata><manifest>${items.join('')}</manifest><spine>${order.join('')}</spine></package>`,
    ...Object.fromEntries(files),
  })
}

/** The list of what a part refers to, each with its type, numbered from "rId0". */
function relations(...parts: readonly (readonly [type: string, path: string])[]): string {
  const base = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
  const entries = parts.map(
    ([type, path], index) => `<Relationship Id="rId${index}" Type="${base}/${type}" Target="${path}"/>`,
  )
  return `<Relationships>${entries.join('')}</Relationships>`
}

function escapeXml(text: string): string {
  return text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/"/g, '&quot;')
}
