/*
 * Checks what stays in the input box once a text has been sent, and how a quote is added behind
 * what is written there.
 */
import { expect, test } from 'vitest'
import { appendQuote } from '../../ui/chat/input/append-quote'
import { withoutSubmitted } from './without-submitted'

// What was sent may lie in two pieces: "Hello " and "world" go from around "big ". With letters
// swapped, as in "teh cat", nothing is cut out.
test.each([
  ['nothing changed', 'Hello', 'Hello', ''],
  ['written on', 'Hello\nand more', 'Hello', '\nand more'],
  ['written before it', 'Oh, Hello', 'Hello', 'Oh, '],
  ['written into it', 'Hello big world', 'Hello world', 'big '],
  ['the same again', 'aaaa', 'aa', 'aa'],
  ['shortened', 'Hel', 'Hello', ''],
  ['emptied', '', 'Hello', ''],
  ['a slip mended: all of it stays', 'the cat', 'teh cat', 'the cat'],
  ['something else', 'Bye', 'Hello', 'Bye'],
  ['only a picture was sent', 'Bye', '', 'Bye'],
])('since the text was sent: %s', (_, text, submitted, rest) => {
  expect(withoutSubmitted(text, submitted)).toBe(rest)
})

// Line breaks at the end are filled up to two, and more than two are kept. An empty box gets none.
test.each([
  ['', '> a', '> a'],
  ['b', '> a', 'b\n\n> a'],
  ['b\n', '> a', 'b\n\n> a'],
  ['b\n\n\n', '> a', 'b\n\n\n> a'],
])('a quote stands in a paragraph of its own behind %j', (text, quote, result) => {
  expect(appendQuote(text, quote)).toBe(result)
})
