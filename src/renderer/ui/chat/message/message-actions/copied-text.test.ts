/*
 * Checks that the quote mark stands before blank lines and a last empty line too, with either line
 * end.
 */
import { expect, test } from 'vitest'
import { getQuote } from './copied-text'

test.each([
  ['one line', 'a', '> a'],
  ['blank lines', 'a\n\nb\n', '> a\n> \n> b\n> '],
  ['the line ends of Windows', 'a\r\n\r\nb', '> a\r\n> \r\n> b'],
])('a quote marks every line once: %s', (_, text, quote) => {
  expect(getQuote({ contentParts: [{ type: 'text', text }] })).toBe(`${quote}\n\n-------------------\n\n`)
})
