import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, describe, expect, test } from 'vitest'
import { makeArchive, makeDocx, makeEpub, makePptx, makeXlsx } from '../../../../../tests/services/make-archives'
import { makePdf } from '../../../../../tests/services/make-pdf'
import {
  LOCAL_PARSER_FILE_TOO_LARGE_ERROR,
  LOCAL_PARSER_MAX_PDF_FILE_SIZE,
  LOCAL_PARSER_PDF_PASSWORD_PROTECTED_ERROR,
} from '../../../../shared/files/local-parser'
import { installCanvasSubstitutes } from './canvas-substitutes'
import { parseFile } from './parse-file'

installCanvasSubstitutes()
const folder = mkdtempSync(join(tmpdir(), 'parlane-parse-'))
afterAll(() => rmSync(folder, { recursive: true }))

const ENDLESS = `<table:table><table:table-row table:number-rows-repeated="1000000000">
  <table:table-cell><text:p>again</text:p></table:table-cell></table:table-row></table:table>`

type Content = string | Uint8Array | Promise<Uint8Array>

async function parse(name: string, content: Content): Promise<string> {
  const path = join(folder, name)
  writeFileSync(path, await content)
  return parseFile(path)
}

describe('text in its own encoding', () => {
  const english = 'It was the best of times, it was the worst of times. '.repeat(100)
  const japanese = '吾輩は猫である。名前はまだ無い。どこで生れたかとんと見当がつかぬ。'
  const shiftJis =
    '8ce1947982cd944c82c582a082e9814296bc914f82cd82dc82be96b382a2814282c782b182c590b682ea82bd82a982c682f182c68ca9939682aa82c282a982ca8142'
  test.each<[string, string, Uint8Array]>([
    ['Shift_JIS', japanese, Buffer.from(shiftJis, 'hex')],
    ['UTF-8 whose first accent comes late', `${english}café`, Buffer.from(`${english}café`)],
    ['UTF-8 with a single accent in the beginning', `café ${english}`, Buffer.from(`café ${english}`)],
    ['Latin 1 whose first accent comes late', `${english}café`, Buffer.from(`${english}café`, 'latin1')],
    ['UTF-16', japanese, Buffer.from(`\ufeff${japanese}`, 'utf16le')],
    ['UTF-8 with a mark', japanese, Buffer.from(`\ufeff${japanese}`)],
    ['nothing', '', Buffer.alloc(0)],
  ])('%s', async (_, text, bytes) => expect(await parse('notes.txt', bytes)).toBe(text))
})

describe('a PDF', () => {
  test.each([
    [
      'has a marker for each page',
      makePdf(['one', '', 'two\nlines']),
      page(1, 'one'),
      page(2, ''),
      page(3, 'two\nlines'),
    ],
    [
      'in Japanese, whose font leaves its characters to a map',
      makePdf(['日本語の資料'], { japanese: true }),
      page(1, '日本語の資料'),
    ],
    ['without text is empty', makePdf(['', ''])],
  ])('%s', async (_, pdf, ...pages) => expect(await parse('a.pdf', pdf)).toBe(pages.join('\n\n')))

  function page(number: number, text: string): string {
    return `==== Page ${number} ====\n\n${text}`
  }
})

test('slides, sheets and chapters come in their order, which the names of their files don’t tell', async () => {
  const names = Array.from({ length: 12 }, (_, index) => `Number ${index + 1}`)
  const inOrder = new RegExp(names.join('\\b[^]*'))
  expect(await parse('a.pptx', makePptx(names))).toMatch(inOrder)
  expect(await parse('a.xlsx', makeXlsx(Object.fromEntries(names.map(name => [name, [['x']]]))))).toMatch(inOrder)
  expect(await parse('a.epub', makeEpub(names))).toMatch(inOrder)
})

test('a document keeps its lines and tables, without what was deleted or stands there twice', async () => {
  const cell = (text: string) => `<w:tc><w:p><w:t>${text}</w:t></w:p></w:tc>`
  const paragraphs = [
    '<w:p><w:pPr><w:tabs><w:tab w:pos="1"/></w:tabs></w:pPr><w:r><w:t>Name:</w:t><w:tab/><w:t>An</w:t></w:r><w:r><w:t>na</w:t></w:r></w:p>',
    `<w:tbl><w:tr>${cell('a')}${cell('')}${cell('b')}</w:tr><w:tr>${cell('c')}${cell('d')}</w:tr></w:tbl>`,
    '<w:p><w:del><w:r><w:delText>old</w:delText></w:r></w:del><mc:AlternateContent><mc:Choice><w:t>box</w:t></mc:Choice><mc:Fallback><w:t>box</w:t></mc:Fallback></mc:AlternateContent></w:p>',
    'R&D <end>',
  ]
  expect(await parse('a.DOCX', makeDocx(paragraphs))).toBe('Name:\tAnna\na\t\tb\nc\td\nbox\nR&D <end>')
})

test('a workbook shows what people see in its cells', async () => {
  const sheet = `<worksheet><sheetData>
    <row r="1"><c r="A1" t="s"><v>0</v></c><c r="D1" t="b"><v>1</v></c></row>
    <row r="2"><c r="A2" s="1"><v>45000</v></c><c r="B2" s="2"><v>45000.75</v></c><c r="C2" s="3"><v>1.5</v></c><c r="D2" s="4"><v>0.25</v></c></row>
    <row r="3"><c r="B3"><f>0.1+0.2</f><v>0.30000000000000004</v></c></row></sheetData></worksheet>`
  const book = makeXlsx(
    { Plan: [] },
    {
      'worksheets/sheet1.xml': sheet,
      'sharedStrings.xml': '<sst><si><r><t>東京</t></r><rPh sb="0" eb="2"><t>トウキョウ</t></rPh></si></sst>',
      'styles.xml': `<styleSheet><numFmts><numFmt numFmtId="164" formatCode="yyyy\\-mm\\-dd hh:mm"/><numFmt numFmtId="165" formatCode="[h]:mm"/>
      <numFmt numFmtId="166" formatCode="&quot;days&quot; 0.00"/></numFmts><cellStyleXfs><xf numFmtId="14"/></cellStyleXfs>
      <cellXfs><xf numFmtId="0"/><xf numFmtId="14"/><xf numFmtId="164"/><xf numFmtId="165"/><xf numFmtId="166"/></cellXfs></styleSheet>`,
    },
  )
  expect(await parse('a.xlsx', book)).toBe(
    ['Plan', '東京\t\t\tTRUE', '2023-03-15\t2023-03-15 18:00:00\t36:00:00\t0.25', '\t0.3'].join('\n'),
  )
})

test.each([
  ['accents of its own encoding', String.raw`\ansicpg1250 \'a3\'f3d\'9f\par caf\'e9`, 'Łódź\ncafé'],
  [
    'letters by their fonts',
    String.raw`{\fonttbl{\f0\fcharset0 Arial;}{\f1\fcharset204 Arial;}{\f2\fcharset128 Gothic;}}Hi \f1\'cf\'f0\'e8\f0  and \f2\'83A\'93\'fa`,
    'Hi При and ア日',
  ],
  ['Unicode with substitutes', String.raw`\u26085?\u-10179\'3f\u-8704\'3f{\uc2\u233 e'}!`, '日😀é!'],
  [
    'words alone',
    String.raw`{\*\generator Word;}{\stylesheet Normal;}{\pict\bin3 }{}a8ff}{\header Page}\pard A \{b\}{\b bold}{\deleted old}\constructor`,
    'A {b}bold',
  ],
  ['rows', String.raw`\trowd a\cell\cell b\cell\row\trowd c\cell d\cell\row\pard\tab end`, 'a\t\tb\nc\td\n\tend'],
  ['an end in the middle', ' half{\\b ', 'half'],
])('a rich text gives %s', async (_, source, text) => {
  expect(await parse('a.rtf', Buffer.from(`{\\rtf1\\ansi${source}}`, 'latin1'))).toBe(text)
})

test('OpenDocument files are read as their twins are', async () => {
  const open = (content: string) => makeArchive({ 'content.xml': `<office:body>${content}</office:body>` })
  const text = `<text:tracked-changes><text:p>deleted</text:p></text:tracked-changes><text:h>Title</text:h>
    <text:p>One<text:s text:c="2"/><text:span>two</text:span><text:note><text:note-citation>1</text:note-citation><text:note-body><text:p>A note</text:p></text:note-body></text:note>.</text:p>`
  expect(await parse('a.odt', open(text))).toBe('Title\nOne  two.\nA note')
  const slides = '<draw:page><text:p>First</text:p></draw:page><draw:page><text:p>Second</text:p></draw:page>'
  expect(await parse('a.odp', open(slides))).toBe('First\n\nSecond')
  const sheets = `<table:table table:name="Plan"><table:table-row table:number-rows-repeated="2">
    <table:table-cell table:number-columns-repeated="2"><text:p>0</text:p></table:table-cell><table:table-cell/>
    <table:table-cell><text:p>a</text:p><text:p>b</text:p></table:table-cell><table:table-cell table:number-columns-repeated="16380"/>
    </table:table-row><table:table-row table:number-rows-repeated="1048574"><table:table-cell/></table:table-row></table:table>`
  expect(await parse('a.ods', open(sheets))).toBe('Plan\n0\t0\t\ta b\n0\t0\t\ta b')
})

test('a chapter is its words alone, with the gaps that people see', async () => {
  const book = makeEpub(
    [
      '<h1>The End</h1><p>It&nbsp;was<br/>caf&eacute; <b>ti</b>me.</p><style>p { color: red }</style><p>Then</p>',
      '<img/>',
    ],
    '<title/><style>h1 { color: red }</style>',
  )
  expect(await parse('a.epub', book)).toBe('The End It was café time. Then')
})

describe('a file that can’t be read says so', () => {
  const bytes = Uint8Array.from({ length: 10_000 }, (_, index) => (index * index * 31) % 256)
  test.each<[string, string, Content, string?]>([
    ['a PDF with a password', 'a.pdf', makePdf(['x'], { locked: true }), LOCAL_PARSER_PDF_PASSWORD_PROTECTED_ERROR],
    ['a PDF that is none', 'a.pdf', 'Not found'],
    ['an empty PDF', 'a.pdf', ''],
    ['a document that is cut off', 'a.docx', makeDocx(['text']).then(document => document.subarray(0, 300))],
    ['an archive with the name of a document', 'a.docx', makeArchive({ 'a.txt': 'text' })],
    ['a book without a word', 'a.epub', makeEpub(['<img/>']), 'No readable text content found in EPUB file'],
    ['a video with the name of a program text', 'clip.ts', bytes],
    ['a spreadsheet of a kind that nobody knows here', 'a.numbers', makeArchive({ 'Index/Document.iwa': bytes })],
    [
      'a document that unpacks to 300 MB',
      'a.docx',
      makeDocx([`<w:p>${' '.repeat(300_000_000)}</w:p>`]),
      'unpacks to more',
    ],
    [
      'a sheet whose cells repeat one text for ever',
      'a.ods',
      makeArchive({ 'content.xml': ENDLESS }),
      'more text than',
    ],
  ])('%s', (_, name, content, reason) => expect(parse(name, content)).rejects.toThrow(reason))

  test.each([
    ['large.pdf', LOCAL_PARSER_FILE_TOO_LARGE_ERROR],
    ['large.log', 'more text than'],
  ])('%s, before it is read', async (name, reason) => {
    const path = join(folder, name)
    writeFileSync(path, '%PDF')
    truncateSync(path, LOCAL_PARSER_MAX_PDF_FILE_SIZE + 1)
    await expect(parseFile(path)).rejects.toThrow(reason)
  })
})
