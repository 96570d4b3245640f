/*
 * Checks how a failed message becomes what people are told about it. The first table feeds in
 * messages with error texts, codes and extras and expects a kind of presentation; the tests after
 * it look at single pieces: provider names, the wording of a full context, response bodies,
 * request ids and the shortening of long texts.
 */
import { expect, test } from 'vitest'
import { getProviderName, isContextLengthError, resolveMessageErrorPresentation } from './error-presentation'
import { type FailedMessage, getTruncatedText, shouldTruncate } from './error-text'

// Several rows set two hints against each other. Status 429 wins over words that sound like a full
// context, and a 429 in the text wins over the 302 in the extras. A full context wins over the
// general code 10001.
test.each<[string, FailedMessage, object]>([
  [
    'a full context behind an API error',
    { error: 'API Error: this model has a maximum context length of 8192', errorCode: 10001 },
    { kind: 'context-limit' },
  ],
  [
    'a full context that only the body tells of',
    { error: 'API Error: 400', errorCode: 10001, errorExtra: { responseBody: '{"code":"context_length_exceeded"}' } },
    { kind: 'context-limit' },
  ],
  [
    'a rate limit that reads like a full context',
    { error: 'API Error: token quota exceeded its limit', errorCode: 10001, errorExtra: { httpStatusCode: 429 } },
    { kind: 'api', httpStatusCode: 429 },
  ],
  [
    'a status that stands in the text alone',
    { error: 'API Error: Status Code 429', aiProvider: 'orvenna', errorExtra: { httpStatusCode: 302 } },
    { kind: 'api', httpStatusCode: 429, providerId: 'orvenna' },
  ],
  [
    'an unreadable picture',
    { error: 'OCR Error (x): y', errorExtra: { aiProvider: 'x' } },
    { kind: 'ocr-failed', provider: 'x' },
  ],
  [
    'a lost connection',
    { error: 'Network Error: x', errorExtra: { host: 'https://x' } },
    { kind: 'network', host: 'https://x' },
  ],
  ['a connection to nobody knows where', { error: 'x', errorCode: 10002 }, { kind: 'network', host: 'AI Provider' }],
  ['a model that does not paint', { error: 'x', errorCode: 10003 }, { kind: 'paint-not-supported' }],
  ['a tool that has gone', { error: 'x', errorCode: 10007 }, { kind: 'tool-unavailable' }],
  ['an error of the hosted service', { error: 'x', errorCode: 20024 }, { kind: 'known-parlane-api', errorCode: 20024 }],
  ['a code that nobody knows', { error: 'x', errorCode: 29999 }, { kind: 'unknown' }],
])('tells %s', (_, message, expected) => {
  // Only the fields named in the row are compared; the result may hold more.
  expect(resolveMessageErrorPresentation(message)).toMatchObject(expected)
})

test.each([
  ['claude', 'Claude API'],
  ['github-copilot', 'GitHub Copilot'],
  ['my-service', 'AI Provider'],
])('a failure of %s names %s', (id, name) => expect(getProviderName(id)).toBe(name))

// The word "limit" is not enough: the third text names one without saying that it was exceeded.
// The first does say so, but speaks of tokens per minute, which a shorter conversation is not the
// answer to.
test.each([
  ['Rate limit reached: 30000 tokens per minute exceeded', false],
  ['You exceeded the token limit of this model', true],
  ['The token limit is 8192', false],
  ['exceeds max_prompt_tokens', true],
])('"%s" is about the length of the conversation: %s', (text, expected) => {
  expect(isContextLengthError(text)).toBe(expected)
})

test.each<[string, FailedMessage['errorExtra'], string]>([
  ['JSON in lines of its own', { responseBody: '{"a":{"b":1}}' }, '{\n  "a": {\n    "b": 1\n  }\n}'],
  ['other text as it is', { responseBody: 'Nope {' }, 'Nope {'],
  ['never a page', { responseBody: '\n <!DOCTYPE html><p>' }, 'API Error: x'],
  ['the error when the body is empty', { responseBody: '' }, 'API Error: x'],
])('shows of a response body %s', (_, errorExtra, expected) => {
  // The page is recognised although a line break and a space stand before its doctype. "Nope {"
  // can't be parsed as JSON and must come through unchanged.
  expect(resolveMessageErrorPresentation({ error: 'API Error: x', errorExtra }).errorMessage).toBe(expected)
})

test('names each request once', () => {
  // Split at the commas, trimmed and without the empty piece, this gives b, a, b; the second b is
  // dropped and the first keeps its place. Where nothing is left, the id is undefined and not an
  // empty string.
  const { requestId } = resolveMessageErrorPresentation({ error: 'x', errorExtra: { requestId: ' b,a ,,b' } })
  expect(requestId).toBe('b, a')
  expect(resolveMessageErrorPresentation({ error: 'x', errorExtra: { requestId: ' , ' } }).requestId).toBeUndefined()
})

test('long texts are cut at 200 characters or three lines', () => {
  // Exactly at both limits: 100 + 1 + 98 + 1 makes 200 characters, and the last line break opens
  // an empty third line. One more "c" makes 201, and the cut gives back the first 200 with dots
  // behind them.
  const fits = `${'a'.repeat(100)}\n${'b'.repeat(98)}\n`
  expect(shouldTruncate(fits)).toBe(false)
  expect(shouldTruncate(`${fits}c`)).toBe(true)
  expect(getTruncatedText(`${fits}c`)).toBe(`${fits}...`)
  // Only seven characters, so it is the fourth line alone that causes the cut.
  expect(getTruncatedText('1\n2\n3\n4')).toBe('1\n2\n3...')
})
