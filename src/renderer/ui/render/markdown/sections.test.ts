/*
 * Cuts texts with splitGrowingText, parses the sections that are not plain, and compares the
 * outcome with the uncut text or with a size limit. This holds both sides: runaway blocks must be
 * stopped early, ordinary long texts must stay whole. Further tests hand an earlier split back in,
 * as a growing text does, and complete code from the place where its section ended.
 */
import { visit } from 'unist-util-visit'
import { expect, test } from 'vitest'
import { parseGrowingText } from './growing-markdown'
import { processLaTeX } from './process-latex'
import { completeCode, findDefinitions, type SplitText, splitGrowingText } from './sections'

const fence = '```'
const words = 'Some plain words for whoever reads this. '

/** What reading all sections takes, by what there is to draw in the end. */
function read(text: string) {
  const { sections } = splitGrowingText(text)
  // Joined again, the sections must give the text itself, so a cut that drops or repeats a
  // character fails here.
  expect(sections.map(section => section.text).join('')).toBe(text)
  const marked = sections.filter(section => !section.isPlain)
  const blocks = marked.map(section => parseGrowingText(processLaTeX(section.text), { math: true, generating: false }))
  return { sections, marked, blocks: blocks.flatMap(parsed => parsed.blocks) }
}

/**
 * Level 50 has 100 blanks and its own mark before the word, 102 characters against a limit of 100,
 * so Markdown ends there after about 2,800 characters.
 */
const deepList = Array.from({ length: 200 }, (_, level) => `${'  '.repeat(level)}- item`).join('\n')

// Read as Markdown, each of these would stop the page for seconds or for good.
test.each([
  ['quotes', '> '.repeat(10_000), 100],
  ['items within items', '- '.repeat(10_000), 100],
  ['an indented list', deepList, 6000],
  ['emphasis', '*a'.repeat(10_000), 6000],
  ['brackets', '['.repeat(10_000), 6000],
  ['pictures', '!['.repeat(10_000), 6000],
  ['a table of many columns', `|${'a|'.repeat(10_000)}\n|${'-|'.repeat(10_000)}`, 6000],
  ['a paragraph', words.repeat(50_000), 40_000],
  ['a line without a blank', 'a'.repeat(1_000_000), 40_000],
  ['blank lines', '\n'.repeat(1_000_000), 40_000],
  ['code', `${fence}\n${'const a = 1\n'.repeat(100_000)}${fence}`, 400_000],
])('%s without an end: only the beginning is read as Markdown', (_, text, longest) => {
  const { marked } = read(`${text}\n\nIt is *over*.`)
  // A star weighs 10 and a letter 1, so "*a" weighs 11 and a paragraph reaches its 30,000 after
  // about 5,450 characters, below the 6,000 allowed here.
  expect(Math.max(0, ...marked.slice(0, -1).map(section => section.text.length))).toBeLessThan(longest)
  expect(marked.at(-1)?.text.trim()).toBe('It is *over*.')
})

// Large, but within the limits: a table row of 29 characters weighs 94 with its marks, so 2,000
// rows come to 188,000 of the 250,000 for a block. A picture's address counts a hundredth of its
// length, here about 20,000.
test.each([
  ['500 items', '- An item with **some** `code`\n'.repeat(500)],
  ['2,000 rows', `| a | b |\n|---|---|\n${'| some words | *and* others |\n'.repeat(2000)}`],
  ['code of 200 KB', `${fence}ts\n${'const a = 1 // with a note\n'.repeat(7500)}${fence}`],
  ['a paragraph of 10 KB', `${words}**Really**, it costs $5. `.repeat(150)],
  ['lists within lists', deepList.split('\n').slice(0, 15).join('\n')],
  ['a picture of 2 MB', `![a](data:image/png;base64,${'aGVs+G8/'.repeat(250_000)})`],
])('%s is what people write: one section, read as Markdown', (_, text) => {
  expect(splitGrowingText(text).sections).toEqual([{ text, isPlain: false }])
})

/**
 * Blank lines in code, lists and formulas must not pass for the start of a block. The unindented
 * "b" ends the code of the list item, so the fence below it opens new code instead of closing the
 * old.
 */
const part = [
  `## A part\n\n${words.repeat(10)}`,
  `1. One\n\n   ${fence}\n   a\n\nb\n${fence}\n\nin code\n\n${fence}`,
  `- ${fence}\n  a\n\n  ${fence}\n\n> ${fence}\n> a\n\n**Text**\n\n2024 was`,
  '$$\na\n\nb\n$$\n\nand \\[c\n\nd\\]',
  '| a | b |\n|---|---|\n| 1 | 2 |',
].join('\n\n')

test('a long text is cut only where a new block begins, and comes out the same', () => {
  const text = Array.from({ length: 90 }, () => part).join('\n\n')
  const { sections, blocks } = read(text)
  // With a single section, the comparison below would prove nothing about cuts.
  expect(sections.length).toBeGreaterThan(2)
  expect(sections.some(section => section.isPlain)).toBe(false)
  const whole = parseGrowingText(processLaTeX(text), { math: true, generating: false })
  const tagNames = (all: typeof blocks) => all.map(block => (block.type === 'element' ? block.tagName : block.type))
  expect(tagNames(blocks)).toEqual(tagNames(whole.blocks))
})

test('a text that grows is cut as it would be at once, and what is finished stays the same object', () => {
  const text = `${`${part}\n\n`.repeat(60)}${'*a'.repeat(8000)}\n\n${fence}\n${words.repeat(9000)}\n${fence}\n\nend`
  let split: SplitText | undefined
  // The bound lies one step beyond the end, so the last slice is the whole text.
  for (let length = 997; length < text.length + 997; length += 997) {
    const grown = splitGrowingText(text.slice(0, length), split)
    // The last section may still grow, the one before it is finished. While there is only one,
    // both sides are undefined.
    if (split) expect(grown.sections[split.sections.length - 2]).toBe(split.sections.at(-2))
    split = grown
  }
  expect(split?.sections).toEqual(splitGrowingText(text).sections)
})

/** The last one, as the parser gives it. */
function findCode(text: string): string {
  let code = ''
  const { blocks } = parseGrowingText(text, { math: false, generating: false })
  visit({ type: 'root', children: blocks }, 'element', ({ tagName, children: [child] }) => {
    if (tagName === 'code' && child?.type === 'text') code = child.value
  })
  return code
}

/**
 * The two blanks belong to the code: completeCode may strip no more than the indent of the fence.
 */
const lines = Array.from({ length: 20_000 }, (_, index) => `  "> item ${index}",\n`)
const behind = (marks: string) => `${marks}${lines.join(marks)}${marks}`

test.each([
  ['of many lines', `${fence}html\n${behind('')}${fence}\n\nIt is over.`],
  ['with an indent', `  ${fence}\n${behind('  ')}${fence}\n\nIt is over.`],
  ['of one line', `${fence}\n${words.repeat(9000)}\n${fence}\n\nIt is over.`],
  ['in a list', `1. One\n\n   ${fence}\n${behind('   ')}${fence}\n2. Two`],
  ['in a quote', `> ${fence}\n${behind('> ')}${fence}\n\nIt is over.`],
  ['without an end', `${fence}\n${behind('')}`],
])('code %s can be had whole where only its beginning is shown', (_, text) => {
  const [first] = splitGrowingText(text).sections
  const beginning = findCode(first!.text)
  expect(beginning.length).toBeLessThan(260_000)
  const whole = findCode(text)
  expect(whole.length).toBeGreaterThan(300_000)
  expect(completeCode(beginning, text, first!.openCode!) === whole).toBe(true) // A difference would fill the screen.
})

test('another text is not taken for a longer one', () => {
  // Long enough for several cuts. Only then does the last section start beyond 0, with a beginning
  // before it that "Short" fails to match.
  const long = `${words}\n\n`.repeat(3000)
  expect(splitGrowingText('Short', splitGrowingText(long)).sections).toEqual([{ text: 'Short', isPlain: false }])
})

test('definitions are found wherever they stand', () => {
  const text = `See [a] and[^1].\n\n[a]: https://example.com\n${words}\n[^1]: A note\n\n[b] no`
  expect(findDefinitions(text)).toBe('\n\n[a]: https://example.com\n[^1]: A note')
})
