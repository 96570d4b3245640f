/*
 * Checks exact results: which chunks come out for given text and options, where a chunk begins,
 * which message a refused option gives, and how a node reads to a model. The strategy tests go
 * through CarrowDocument by way of one helper, so option checks and splitting are tested together.
 * The character splitter and the start offsets are tested on the transformers themselves. In the
 * tables each row holds input and expected result and becomes a test of its own.
 */
import { expect, test } from 'vitest'
import { CarrowDocument, type ChunkOptions } from './carrow-document'
import { CharacterTransformer, RecursiveCharacterTransformer } from './character-transformers'
import { Document, TextNode } from './document'

/**
 * Being async, it turns an error thrown while options are checked into a rejection, which the
 * refusal tests wait for.
 */
const cut = async (text: string, options: ChunkOptions) => {
  const chunks = await CarrowDocument.fromText(text).chunk(options)
  return chunks.map(({ text }) => text)
}

// Sizes here are in UTF-16 units: "aaaa bbbb" is 9 long and just fits, and an emoji counts 2, so
// "ab😀" would be 4 and is cut before the emoji when maxSize is 3.
test.each<[string, string, Omit<ChunkOptions, 'strategy'>, string[]]>([
  ['as many words as fit', 'aaaa bbbb cccc', { maxSize: 9, overlap: 0 }, ['aaaa bbbb', 'cccc']],
  ['the last word again', 'aaaa bbbb cccc', { maxSize: 9, overlap: 4 }, ['aaaa bbbb', 'bbbb cccc']],
  ['a word without end', 'abcdefghijkl', { maxSize: 5, overlap: 0 }, ['abcde', 'fghij', 'kl']],
  ['never half a character', 'ab😀cd😀', { maxSize: 3, overlap: 0 }, ['ab', '😀c', 'd😀']],
  ['paragraphs before lines', 'a b\nc\n\nd e', { maxSize: 6, overlap: 0 }, ['a b\nc', 'd e']],
  ['nothing', ' \n ', {}, []],
])('the recursive splitter: %s', async (_, text, options, chunks) => {
  expect(await cut(text, { strategy: 'recursive', ...options })).toEqual(chunks)
})

// In the window row "abcde" is longer than 3, so it is cut in steps of 3 - 1 = 2 into "abc" and
// "cde"; "12" shares nothing with them because it is a separate piece.
test.each<[string, string, object, string[]]>([
  ['separators before', 'a.b.c', { separator: '.', keepSeparator: 'end' }, ['a.', 'b.', 'c']],
  ['separators behind', 'a.b.c', { separator: '.', keepSeparator: 'start' }, ['a', '.b', '.c']],
  ['empty pieces', 'a..b', { separator: '.', keepSeparator: 'start' }, ['a', '.b']],
  ['a window over long pieces', 'abcde 12', { separator: ' ', maxSize: 3, overlap: 1 }, ['abc', 'cde', '12']],
  ['white space', 'a|  |b', { separator: '|' }, ['a', '  ', 'b']],
])('the character splitter: %s', (_, text, options, chunks) => {
  expect(new CharacterTransformer(options).splitText(text)).toEqual(chunks)
})

test('a chunk tells where it begins, and what was known of its text', () => {
  const splitter = new RecursiveCharacterTransformer({ maxSize: 9, overlap: 4, addStartIndex: true })
  // The second chunk repeats "bbbb", so its start is 5, where the repeated word lies, and not 10,
  // where the new text begins.
  const chunks = splitter.transformDocuments([new Document({ text: 'aaaa bbbb cccc', metadata: { from: 'x' } })])
  expect(chunks.map(({ metadata }) => metadata)).toEqual([
    { from: 'x', startIndex: 0 },
    { from: 'x', startIndex: 5 },
  ])
})

// The messages are only parts of the full ones, since toThrow() looks for a substring.
test.each<[object, string]>([
  [{ strategy: 'recursive', headers: [] }, "Invalid parameters for recursive strategy: 'headers' not supported"],
  [{ strategy: 'recursive', maxSize: 0 }, 'Invalid parameters for recursive strategy: maxSize: '],
  [{ strategy: 'recursive', maxSize: 5, overlap: 6 }, 'larger chunk overlap (6) than chunk size (5)'],
  [{ strategy: 'recursive', language: 'js' }, 'Language js is not supported! Please choose from cpp,go,'],
  [{ strategy: 'guess' }, 'Unknown chunking strategy: guess'],
  [{ strategy: 'sentence', size: 5 }, 'Invalid parameters for sentence strategy: maxSize: '],
  [{ strategy: 'html', headers: [] }, 'HTML chunking requires either headers or sections to be specified'],
  [{ strategy: 'token', allowedSpecial: [] }, "Must be a Set object or the literal 'all'"],
  [{ strategy: 'token', encodingName: 'x' }, "The tokenizer's encoding could not be loaded: x"],
])('%o is refused', async (options, problem) => {
  await expect(cut('text', options as ChunkOptions)).rejects.toThrow(problem)
})

test('Markdown is cut at its headings', async () => {
  // The text is longer than 20, but each section fits. The marker at the cut is dropped, while the
  // one at the very start of the text stays.
  const text = '# One\nfirst words\n## Two\nsecond words'
  expect(await cut(text, { strategy: 'markdown', maxSize: 20, overlap: 0 })).toEqual([
    '# One\nfirst words',
    'Two\nsecond words',
  ])
})

test('a node gives a model its metadata by name above its text', () => {
  const node = new TextNode({ text: ' hello ', metadata: { b: 2, a: 'x' }, startCharIdx: 0 })
  expect(node.getContent()).toBe('a: x\nb: 2\n\n hello')
  expect(node.getNodeInfo().start).toBeUndefined()
  // Read before the text changes, to show that a later change leaves the hash as it was.
  const { hash } = node
  node.text = 'changed'
  expect(node.hash).toBe(hash)
  expect(() => node.childNodes).toThrow('must be a an array')
})
