/*
 * Checks how long texts are cut: small tables of lines for the structural segments, and generated
 * texts for the whole way to blocks and chunks. The generated words are numbered, so a lost one
 * can be found by name, and distinct words tell which section or page a chunk comes from.
 */
import { expect, test } from 'vitest'
import { formatPdfPageMarker } from '../../../shared/files/page-markers'
import { buildAttachmentChunks, buildEmbeddedText, splitIntoStructuralSegments } from './chunking'

// A row holds its name, the lines, and the expected segments with their section, which is left out
// where no heading stands above. Two rows differ only in order: text before a table joins it, text
// behind one starts anew.
test.each<[string, string[], [text: string, section?: string][]]>([
  [
    'a heading and its text',
    ['# One', '', 'Text.\r'],
    [
      ['# One', 'One'],
      ['Text.', 'One'],
    ],
  ],
  [
    'numbered headings',
    ['2. Results', 'a', '3.1) Scope'],
    [
      ['2. Results\na', 'Results'],
      ['3.1) Scope', 'Scope'],
    ],
  ],
  ['code with its empty lines', ['a', '```', '# no', '', 'b', '```', 'c'], [['a'], ['```\n# no\n\nb\n```'], ['c']]],
  ['a text with its table', ['a', '|b|'], [['a\n|b|']]],
  ['a text behind a table', ['|b|', 'a'], [['|b|'], ['a']]],
  ['a list before a table', ['- a', '- b', '|c|'], [['- a\n- b'], ['|c|']]],
  ['nothing', ['', ' '], []],
])('a structured text keeps together: %s', (_, lines, segments) => {
  const found = splitIntoStructuralSegments(lines.join('\n'))
  expect(found).toEqual(segments.map(([text, sectionPath]) => ({ text, sectionPath })))
})

/**
 * `words(3)` gives "word0 word1 word2".
 */
const words = (count: number, word = 'word') => Array.from({ length: count }, (_, i) => `${word}${i}`).join(' ')

// The upper-case extension must choose the structured way as "md" would; "txt" takes the plain
// one.
test.each(['long.txt', 'long.MD'])('every chunk of %s lies in its block, and none is lost', async name => {
  // The first paragraph has 16,889 characters in one line, so the structured way has to cut within
  // a segment.
  const text = `# First\n\n${words(2000)}\n\n# Second\n\n${words(600, 'other')}`
  const { parents, children } = await buildAttachmentChunks(text, name)
  expect(parents.map(({ parentOrder }) => parentOrder)).toEqual(parents.map((_, index) => index))
  expect(children.map(({ chunkOrder }) => chunkOrder)).toEqual(children.map((_, index) => index))
  for (const { parentOrder, rawText } of children) expect(parents[parentOrder]?.text).toContain(rawText)
  // Overlapping chunks repeat words, which the set folds together.
  const found = new Set(children.flatMap(({ rawText }) => rawText.split(/\s+/)))
  expect(text.split(/\s+/).filter(word => !found.has(word))).toEqual([])
  // Slightly above the cap of 2400, because the empty lines that join segments are not counted
  // towards it.
  expect(Math.max(...parents.map(({ charCount }) => charCount))).toBeLessThanOrEqual(2410)
  const isStructured = name.endsWith('MD')
  expect(children.at(-1)?.sectionPath).toBe(isStructured ? 'Second' : undefined)
})

test('a chunk of a book knows its page, and is never the heading of one', async () => {
  const pages = [words(300), '', words(20, 'short'), words(900, 'long')].map((text, index) => {
    return `${formatPdfPageMarker(index + 101)}\n\n${text}`
  })
  const { parents, children } = await buildAttachmentChunks(pages.join('\n\n'), 'book.pdf')
  expect(children.filter(({ rawText }) => rawText.includes('===='))).toEqual([])
  for (const { text, sectionPath } of [...parents, ...children.map(child => ({ ...child, text: child.rawText }))]) {
    // Page 102 is empty, so no block or chunk is expected from it.
    const page = text.includes('short') ? 103 : text.includes('long') ? 104 : 101
    expect(sectionPath).toBe(`Page ${page}`)
  }
})

test('a chunk is embedded under the names of its file and section', () => {
  expect(buildEmbeddedText('guide.md', 'Install', 'Run it.')).toBe('[guide.md > Install]\nRun it.')
  expect(buildEmbeddedText('guide.md', undefined, 'Run it.')).toBe('[guide.md]\nRun it.')
})
