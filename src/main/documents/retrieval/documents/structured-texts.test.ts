/*
 * Checks how texts are cut by each strategy used here and what metadata the chunks carry. The
 * helper `cut` builds a document, chunks it and pairs every text with its metadata, so that a
 * table row can state a result in full. Sentences, token windows and templates are also tested
 * directly, without a document. Where a model adds metadata, a stub echoes its prompt, so the
 * expected values follow from the templates.
 */
import type { LanguageModelV4 } from '@ai-sdk/provider'
import { expect, test } from 'vitest'
import { CarrowDocument, type ChunkOptions, type ExtractRequest } from './carrow-document'
import { PromptTemplate } from './prompt-template'
import { SentenceTransformer } from './sentence-transformer'
import { splitTextOnTokens } from './token-transformer'

type Chunk = [text: string, metadata?: object]

const cut = async (text: string, options: ChunkOptions) =>
  (await CarrowDocument.fromText(text).chunk(options)).map(({ text, metadata }): Chunk => [text, metadata])
const lines = (...texts: string[]) => texts.join('\n')

const headers = ['#', '##'].map((marker): [string, string] => [marker, `h${marker.length}`])
const guide = lines('# A', 'intro', '', 'more', '## B', 'body', '# C', 'end')
const code = lines('# A', '```', '# no', '', 'x', '```')
// '## B' keeps the h1 above it, while '# C' drops h2, since a higher heading ends the lower ones.
// The blank line after 'intro' turns into two spaces and a line break. A '#' inside a fence is no
// heading, nor is '#a' without a space, nor '####', which `headers` does not list.
test.each<[string, string, object, Chunk[]]>([
  [
    'text',
    guide,
    {},
    [
      ['intro  \nmore', { h1: 'A' }],
      ['body', { h1: 'A', h2: 'B' }],
      ['end', { h1: 'C' }],
    ],
  ],
  ['code', code, {}, [['```\n# no\n\nx\n```', { h1: 'A' }]]],
  ['each line', code, { returnEachLine: true }, ['```', '# no', 'x', '```'].map(line => [line, { h1: 'A' }])],
  ['lone headings', lines('# A', '## B', 'b'), { stripHeaders: false }, [['# A  \n## B  \nb', { h1: 'A', h2: 'B' }]]],
  ['other marks', lines('#a', '#### b'), {}, [['#a\n#### b', {}]]],
])('Markdown under its headings: %s', async (_, text, options, chunks) => {
  expect(await cut(text, { strategy: 'markdown', headers, ...options })).toEqual(chunks)
})

test('small sections of Markdown go with the one before, the deepest first', async () => {
  const text = lines('before', '# A', 'a', '## B', 'b', '### C', 'c', '# D')
  const texts = async (joinThreshold: number) =>
    (await cut(text, { strategy: 'semantic-markdown', joinThreshold })).map(([text]) => text)
  // A threshold of 1 leaves the sections apart, and 500 joins them all with a blank line between.
  // '# D' has no body, yet its text still ends in a line break.
  expect(await texts(1)).toEqual(['before', '# A\na', '## B\nb', '### C\nc', '# D\n'])
  expect(await texts(500)).toEqual(['before\n\n# A\na\n\n## B\nb\n\n### C\nc\n\n# D\n'])
})

test('HTML is cut at its headings or at other elements', async () => {
  // 'three' stands outside any paragraph and 'C' inside a div. Unlike in Markdown, a chunk names
  // only its nearest heading: the one under 'B' has no `first`. 'C' counts both as text under 'B'
  // and as a heading with no text of its own.
  const page = '<body><h1>A</h1><p>one <b>two</b></p>three<h2>B</h2><div><h1>C</h1></div></body>'
  const named: [string, string][] = [['h1', 'first'], ['h2', 'second']] // biome-ignore format: pairs
  expect(await cut(page, { strategy: 'html', headers: named })).toEqual([
    ['one  two three', { first: 'A', xpath: '/body[1]/h1[1]' }],
    ['C', { second: 'B', xpath: '/body[1]/h2[1]' }],
    ['', { first: 'C', xpath: '/body[1]/div[1]/h1[1]' }],
  ])
  expect(await cut(page, { strategy: 'html', sections: [['H2', 'part']] })).toEqual([
    ['C', { part: 'B', xpath: '/body[1]/h2[1]' }],
  ])
})

const long = 'x'.repeat(60)
test.each<[string, unknown, object, unknown[]]>([
  [
    'plain values last',
    { a: 1, b: { x: 1 }, c: [1, 2], d: null },
    {},
    [{ b: { x: 1 } }, { c: [1, 2] }, { a: 1, d: null }],
  ],
  ['long texts', { a: 'y'.repeat(150) }, {}, [{ a: 'y'.repeat(80) }, { a: 'y'.repeat(70) }]],
  ['long objects', { a: { b: long, c: { d: long } } }, {}, [{ a: { b: long } }, { a: { c: { d: long } } }]],
  ['long lists', { a: [long, long, 1] }, {}, [{ a: [long] }, { a: [long, 1] }]],
  ['lists as objects', { a: ['x'] }, { convertLists: true }, [{ a: { 0: 'x' } }]],
  ['no object', 5, {}, []],
])('JSON in small objects: %s', async (_, value, options, chunks) => {
  const found = await cut(JSON.stringify(value), { strategy: 'json', maxSize: 100, ...options })
  expect(found.map(([text]) => JSON.parse(text))).toEqual(chunks)
})

test.each([
  [true, 'é', '{"a":"\\\\u00e9"}'],
  [false, '\\u00e9', '{"a":"é"}'],
])('JSON with ensureAscii %s', async (ensureAscii, value, text) => {
  expect(await cut(JSON.stringify({ a: value }), { strategy: 'json', maxSize: 100, ensureAscii })).toEqual([[text, {}]])
})

// A `targetSize` of 1 shows where sentences end: not after 'Dr.', '5.' or 'p.m.', nor before a
// small letter. With `maxSize` 20, the first two sentences take 17 characters and ' Ccc.' would
// make 22, so a new chunk begins; it repeats 'Bbb bbb.', whose 8 characters just fit the overlap.
test.each<[string, object, string[]]>([
  ['Dr. Smith arrived. He left.', { targetSize: 1 }, ['Dr. Smith arrived.', 'He left.']],
  [
    'It costs 5. Then more. done. At 5 p.m. Now!',
    { targetSize: 1 },
    ['It costs 5. Then more. done.', 'At 5 p.m. Now!'],
  ],
  ['Aaa aaa. Bbb bbb. Ccc.', { maxSize: 20, overlap: 8 }, ['Aaa aaa. Bbb bbb.', 'Bbb bbb. Ccc.']],
  ['Aaaa bbbb cccc dddd. E.', { maxSize: 10 }, ['Aaaa bbbb', 'cccc dddd.', 'E.']],
  ['Abcdefghijkl', { maxSize: 5 }, ['Abcde', 'fghij', 'kl']],
  ['Abcdefghijkl', { maxSize: 5, fallbackToCharacters: false }, ['Abcdefghijkl']],
])('sentences of "%s" with %o', (text, options, chunks) => {
  expect(new SentenceTransformer({ maxSize: 100, ...options }).splitText(text)).toEqual(chunks)
})

test('windows of tokens overlap', async () => {
  const letters = { encode: (text: string) => [...text].map(Number), decode: (tokens: number[]) => tokens.join('') }
  // Each digit is one token. Windows of 4 with an overlap of 1 start at 0, 3 and 6, and the last
  // one reaches the end of the ten digits.
  const windows = (text: string) => splitTextOnTokens(text, { ...letters, tokensPerChunk: 4, overlap: 1 })
  expect([windows('0123456789'), windows('0123'), windows('')]).toEqual([['0123', '3456', '6789'], ['0123'], []])
  const texts = await cut('one two three four', { strategy: 'token', maxSize: 2, overlap: 0, modelName: 'gpt-4o' })
  expect(texts.map(([text]) => text)).toEqual(['one two', 'three four'])
})

/** Answers with what it was asked, in two lines. */
const llm = {
  doGenerate: async ({ prompt }: any) => ({ content: [{ type: 'text', text: ` ${prompt[0].content[0].text}\n! ` }] }),
} as unknown as LanguageModelV4

// The outer chunks lack a neighbour and so a key. Summaries lose the line break of the answer,
// while keywords and titles keep it. `{missing}` has no value and leaves nothing behind. A title
// is asked for twice: 'T' gives 'T\n!', which the second prompt turns into 'T\n!\n!'.
test.each<[ExtractRequest, object[]]>([
  [
    { summary: { llm, promptTemplate: '{context}', summaries: ['prev', 'next'] } },
    [
      { nextSectionSummary: 'two!' },
      { prevSectionSummary: 'one!', nextSectionSummary: 'three!' },
      { prevSectionSummary: 'two!' },
    ],
  ],
  [
    { keywords: { llm, promptTemplate: '{maxKeywords} {missing}{context}', keywords: 2 } },
    ['one', 'two', 'three'].map(text => ({ excerptKeywords: `2 ${text}\n!` })),
  ],
  [
    { title: { llm, nodeTemplate: 'T', combineTemplate: '{context}' } },
    ['T\n!', 'T\n!', 'T\n!'].map(title => ({ documentTitle: `${title}\n!` })),
  ],
])('a model adds to the metadata: %o', async (extract, metadata) => {
  const document = CarrowDocument.fromText('one two three')
  // 'one two' has 7 characters and does not fit into 6, so each word becomes a chunk.
  await document.chunk({ strategy: 'recursive', maxSize: 6, overlap: 0, extract })
  expect(document.getMetadata()).toEqual(metadata)
})

test('a template keeps the values that nobody replaces', () => {
  const template = new PromptTemplate({ template: '{a} and {b}', options: { a: 1 } })
  expect([template.format({ b: 2 }), template.partialFormat({ a: 3 }).format()]).toEqual(['1 and 2', '3 and '])
})
