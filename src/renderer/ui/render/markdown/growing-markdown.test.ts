/*
 * Feeds texts to the parser one letter at a time, handing each result to the next call, and
 * compares it with a parse of the same beginning that knows no earlier result. Both are reduced to
 * strings by describe, so a difference in tags, properties, text or offsets fails. A last parse as
 * finished text checks the step out of generating.
 */
import type { ElementContent } from 'hast'
import { expect, test } from 'vitest'
import { type ParsedText, parseGrowingText } from './growing-markdown'
import { processLaTeX } from './process-latex'

const fence = '```'
/**
 * The math option is the same in both, as a change of it would make the parser begin anew and
 * reuse nothing.
 */
const growing = { math: true, generating: true }
const finished = { math: true, generating: false }

// A parse for each letter takes its time on a busy machine.
test.each([
  ['a paragraph before a list that follows at once', 'It costs $5 and `$6`\n- one\n- two\n  more\n\n2024 was'],
  ['numbers that become lists', 'Text\n\n2024 was.\n\n1. One\n   - a\n   - b\n2. Two\n\n3. Three\n\nend'],
  ['a list whose items move apart late', '- one\n- two\n- three\n\n- four\n- five\n\n  more'],
  ['code in a list', `1. One\n\n   ${fence}js\n   a\n   ${fence}\n2. Two\n\n${fence}\nb\n${fence}`],
  ['a table and what follows', '| a | b |\n|:--|--:|\n| 1 | **2** |\n| 3 | `4` |\n| 5 |\nrow\n\n| end'],
  ['code with blank lines', `Text\n${fence}ts\na\n\n\n  b\n\`\`\nc &amp;\n${fence}\nText`],
  ['an indented fence', `  ${fence}\n  a\n  b\n  ${fence}\n\n    code\n\n    more\ntext`],
  ['marks that turn out to be text', 'Text\n***bold*** and\n#tag\n-1\n\nTitle\n---\n> quote\nlazy\n***\n* a\n* b'],
  ['formulas', 'Let $$x$$ be\n$$\na\n= b\n$$\nand \\[c\n= d\\] so \\(e\\)\n\n$$\nf\n$$'],
  ['tasks, HTML and entities', '- [ ] a\n- [x] b &lt; c\n\n<div>\n*x*\n</div>\n\n~~old~~ www.example.com'],
])(
  '%s: drawn at every letter as it would be on its own',
  (_, text) => {
    let parsed: ParsedText | undefined
    for (let length = 1; length <= text.length; length++) {
      const source = processLaTeX(text.slice(0, length))
      parsed = parseGrowingText(source, growing, parsed)
      // The source is the message, so a failure names the beginning of the text at which the two
      // parses part.
      expect(describe(parsed), source).toEqual(describe(parseGrowingText(source, growing)))
    }
    const source = processLaTeX(text)
    expect(describe(parseGrowingText(source, finished, parsed))).toEqual(describe(parseGrowingText(source, finished)))
  },
  30_000,
)

/** As it is drawn, with the places of the texts. */
function describe({ blocks }: ParsedText): string[] {
  const toText = (node: ElementContent): string => {
    // The offset shows whether a part parsed later was shifted to its place in the whole source.
    // Texts without a position are trimmed.
    if (node.type === 'text') return node.position ? `${node.value}@${node.position.start.offset}` : node.value.trim()
    if (node.type !== 'element') return node.type
    const [child] = node.children
    // Code is compared by its exact value: joined code has no position, and the trimming above
    // would hide lost blank lines.
    const children =
      node.tagName === 'code' && child?.type === 'text' ? child.value : node.children.map(toText).join('')
    return `<${node.tagName} ${JSON.stringify(node.properties)}>${children}</>`
  }
  return blocks.map(toText)
}
