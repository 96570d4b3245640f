/*
 * Parses short sources with the real Markdown parser and checks whether their fenced code still
 * lacks its end.
 */
import type { Code } from 'mdast'
import remarkParse from 'remark-parse'
import { unified } from 'unified'
import { expect, test } from 'vitest'
import { isUnclosedFencedCode } from './remark-add-code-index'

const fence = '```'

// A closing fence needs the same character, at least the opening length and nothing but blanks
// behind it: three backticks don't close four.
test.each([
  ['code without an end', `${fence}js\na`, true],
  ['an opening fence alone', fence, true],
  ['a shorter fence at the end', `${fence}\`\na\n${fence}`, true],
  ['another fence at the end', `~~~\na\n${fence}`, true],
  ['words after the fence', `${fence}\na\n${fence} b`, true],
  ['a longer, indented fence at the end', `${fence}\r\na\r\n  ${fence}\` \t`, false],
  ['text after the code', `${fence}\na\n${fence}\nb`, false],
  ['indented code', '    a', false],
])('%s: open %s', (_, source, open) => {
  // Each source begins with its code, so the first child is the code node.
  const code = unified().use(remarkParse).parse(source).children[0] as Code
  expect(isUnclosedFencedCode(code, source)).toBe(open)
})
