import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { makeEpub, makePptx, makeXlsx } from '../../../../tests/services/make-archives'
import { makePdf } from '../../../../tests/services/make-pdf'
import { sampleTexts, writeSampleFiles } from '../../../../tests/services/sample-files'
import { installCanvasSubstitutes } from './canvas-substitutes'
import { parseFile } from './parse-file'

installCanvasSubstitutes()
const folder = mkdtempSync(join(tmpdir(), 'parlane-parse-'))
afterAll(() => rmSync(folder, { recursive: true }))

function parse(name: string, content: string | Uint8Array): Promise<string> {
  const path = join(folder, name)
  writeFileSync(path, content)
  return parseFile(path)
}

test('the text of every kind of file comes out', async () => {
  const paths = await writeSampleFiles(join(folder, 'samples'))
  const texts = await Promise.all(Object.values(paths).map(parseFile))
  expect(texts).toEqual(Object.values(sampleTexts).map(text => expect.stringContaining(text)))
})

test.each([
  [
    'Japanese in a font that leaves its characters to a map',
    '日本語の資料',
    makePdf(['日本語の資料'], { japanese: true }),
  ],
  ['items on one line and on the next', 'one\ntwo', makePdf(['one\ntwo'])],
])('a PDF with %s', async (_, text, pdf) => {
  expect(await parse('a.pdf', pdf)).toBe(`==== Page 1 ====\n\n${text}`)
})

test('slides, sheets and chapters come in their order', async () => {
  const names = Array.from({ length: 12 }, (_, index) => `Number ${index + 1}`)
  const inOrder = new RegExp(names.join('\\b[^]*'))
  expect(await parse('a.pptx', await makePptx(names))).toMatch(inOrder)
  expect(await parse('a.xlsx', await makeXlsx(Object.fromEntries(names.map(name => [name, [['x']]]))))).toMatch(inOrder)
  expect(await parse('a.epub', await makeEpub(names))).toMatch(inOrder)
})
