/*
 * Pins down how tool payloads, terminal output, errors and search results become text that is fit
 * for the screen. Most of the checks are tables of input and expected output, run straight against
 * the functions without a page.
 */
import { expect, test } from 'vitest'
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import {
  describeToolPayload,
  extractToolError,
  hasKnownToolError,
  readTerminalOutput,
  stringifyToolPayload,
} from './payload'
import { extractSearchResults, getSafeExternalHref } from './search-results'

/**
 * JSON.stringify throws on a record that contains itself, which leads to the plain String form
 * expected below.
 */
const itself: Record<string, unknown> = {}
itself.self = itself

// The limit counts UTF-16 units and leaves out the added dots. The emoji takes units 9 and 10, so
// a cut at 9 would split it, and the text ends after 8 instead.
test.each<[string, unknown, number, string]>([
  ['a text of just that length', '0123456789', 10, '0123456789'],
  ['a longer text', '0123456789', 9, '012345678\n\n...'],
  ['half an emoji', '01234567🎈', 9, '01234567\n\n...'],
  ['a record', { a: [1] }, 99, '{\n  "a": [\n    1\n  ]\n}'],
  ['what holds itself', itself, 99, '[object Object]'],
  ['nothing', undefined, 99, 'undefined'],
])('%s is written within its limit', (_, value, limit, text) => expect(stringifyToolPayload(value, limit)).toBe(text))

test('of colours and progress people read what stays', () => {
  const link = '\x1b]8;;https://a.example\x07here\x1b]8;;\x07'
  // Within a line, the last piece between carriage returns that is not empty wins: '10%' gives way
  // to '100%', while the return before a line break erases nothing. The link loses its address and
  // keeps its words.
  expect(readTerminalOutput(`\x1b[1;31mred\x1b[0m\r\n10%\r\x1b[K100%\n${link}`)).toBe('red\n100%\nhere')
  expect(readTerminalOutput('Written by Windows\r\r\n\r\r\n')).toBe('Written by Windows\n\n')
  // Hundreds of thousands of unfinished codes and returns would show up a pattern whose time grows
  // with the square of the length.
  const long = `${'\x1b['.repeat(200_000)}${'\r'.repeat(200_000)}`
  const start = performance.now()
  readTerminalOutput(long)
  expect(performance.now() - start).toBeLessThan(2000)
})

test('a file that was read has its lines, and a path its backslashes', () => {
  // JSON writes the line break and tab as escapes, which are turned back. The path's backslashes
  // are matched in pairs, so the n of 'new' is not mistaken for a line break.
  expect(describeToolPayload({ content: 'a\n\tb', path: 'C:\\new\\text' })).toBe(
    '{\n  "content": "a\n\tb",\n  "path": "C:\\\\new\\\\text"\n}',
  )
  expect(describeToolPayload('grep "\\n"')).toBe('grep "\\n"')
})

// An error code counts only as a number, a plain text has no fields to read, and a call that did
// not end in an error is not searched for one.
test.each<[MessageToolCallPart['state'], unknown, ReturnType<typeof extractToolError>, boolean]>([
  ['error', { error: 'No key', errorCode: 20024 }, { errorCode: 20024, errorText: 'No key' }, true],
  ['error', { error: { why: 1 }, errorCode: '20024' }, { errorText: '{\n  "why": 1\n}' }, false],
  ['error', 'broken', {}, false],
  ['result', { error: 'No key', errorCode: 20024 }, {}, false],
])('of a call in state "%s" with %j the program knows %j', (state, result, error, isKnown) => {
  const part: MessageToolCallPart = { type: 'tool-call', toolCallId: '1', toolName: 'web_search', state, result }
  expect(extractToolError(part)).toEqual(error)
  expect(hasKnownToolError(part)).toBe(isKnown)
})

// Addresses come back normalised, with the scheme and host in lower case and the space encoded,
// while stray percent signs in path and query stay as they are.
test.each([
  [' HTTPS://Example.org/a b ', 'https://example.org/a%20b'],
  ['https://example.org/100%?q=%zz%20', 'https://example.org/100%?q=%zz%20'],
  ['https://100%.example.org/', undefined],
  ['javascript:alert(1)//https://example.org', undefined],
  ['file:///etc/passwd', undefined],
  ['//example.org', undefined],
  ['https://', undefined],
])('"%s" leads to %s', (address, href) => expect(getSafeExternalHref(address)).toBe(href))

test('a search result that lacks a text is left out alone', () => {
  const good = { title: 'A', link: 'https://a.example', snippet: '' }
  expect(extractSearchResults({ searchResults: [{ title: 'B', link: '' }, good, null] })).toEqual([good])
  // Text that breaks off in the middle of its JSON yields an empty list and does not throw.
  expect(extractSearchResults('{"searchResults":')).toEqual([])
})
