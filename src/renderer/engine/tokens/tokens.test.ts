/*
 * Pins down how many tokens texts and stored messages cost, by the default way of counting and by
 * the one for DeepSeek models. The first tests give bare texts to the estimators and compare exact
 * numbers, or a margin where the text is long. The later ones build whole messages with the
 * message helper and add up what is stored with them, what is estimated from lengths and what is
 * left out. A model whose id contains "deepseek", in any case, selects the second way.
 */
import { expect, test } from 'vitest'
import type { Message } from '../../../shared/session/message'
import { readMessage } from '../../core/session/test-conversations'
import { estimateDeepSeekTokens } from './deepseek-tokens'
import { estimateDraftTokensImmediately, estimateTokens } from './estimate-tokens'
import { estimateTokensFromMessages, sumCachedTokensFromMessages } from './message-tokens'

const deepseek = { modelId: 'DeepSeek-V4' }

// Code points count here, not UTF-16 units: ten 𠀀 take twenty units and still cost 6, like ten 中.
// The empty text costs 1, whereas the default way gives 0 for it.
test.each([
  ['', 1],
  ['a  b', 2],
  ['ab  c', 2],
  ['中文', 2],
  ['中'.repeat(10), 6],
  ['𠀀'.repeat(10), 6],
  [' \n\t ', 1],
  ['😀'.repeat(10), 3],
])('DeepSeek models count %j as %i', (text, tokens) => {
  expect(estimateDeepSeekTokens(text)).toBe(tokens)
  expect(estimateTokens(text, deepseek)).toBe(tokens)
})

test.each([
  ['中', 5000, 5000, 3000],
  ['𠀀', 5000, 15_000, 3000],
  ['word ', 5000, 6250, 11_000],
  ['😀', 5000, 2500, 1500],
])('a long text of "%s" is estimated from samples', (pattern, times, byDefault, byDeepSeek) => {
  const text = pattern.repeat(times)
  // Three percent to either side: 5000 expected tokens allow 4850 to 5150.
  const near = (tokens: number) => [Math.floor(tokens * 0.97), Math.ceil(tokens * 1.03)] as const
  for (const [type, tokens] of [['default', byDefault] as const, ['deepseek', byDeepSeek] as const]) {
    const estimate = estimateDraftTokensImmediately(text, type)
    const [least, most] = near(tokens)
    expect(estimate, type).toBeGreaterThanOrEqual(least)
    expect(estimate, type).toBeLessThanOrEqual(most)
  }
})

test('what is no text counts in its JSON form', () => {
  const circular: Record<string, unknown> = {}
  circular.self = circular
  expect(estimateTokens({ a: [1, 2] })).toBe(estimateTokens('{"a":[1,2]}'))
  // A circular object has no JSON form, since JSON.stringify throws on it. The estimate must then
  // be 0 and not an exception.
  expect([estimateTokens(''), estimateTokens(undefined), estimateTokens(circular)]).toEqual([0, 0, 0])
})

const file = { id: 'f', name: 'f.txt', fileType: 'text/plain' }
const link = { id: 'l', url: 'http://127.0.0.1/', title: 'Page' }
/**
 * The given fields replace those of the stored message "u1" whole, so new contentParts leave
 * nothing of its own text.
 */
const message = (fields: Partial<Message>): Message => ({ ...readMessage('u1'), ...fields })

// The last two columns are the default and the DeepSeek cost. The frame adds 4 or 5: counts of 10
// and 20 become 14 and 25. A message without any content costs 0, frame included, even if it
// carries a tokenCount.
test.each<[string, Partial<Message>, number, number]>([
  ['its count and its frame', { tokenCountMap: { default: 10, deepseek: 20 }, tokenCount: 5 }, 14, 25],
  ['the older single count without one', { tokenCount: 5 }, 9, 10],
  [
    'a quarter of its length, when nobody has counted it',
    { contentParts: [{ type: 'text', text: 'x'.repeat(400) }] },
    104,
    105,
  ],
  ['its attachments', { files: [{ ...file, tokenCountMap: { default: 7 } }], links: [link] }, 12, 6],
  ['a quarter of the length of a file that nobody has counted', { files: [{ ...file, byteLength: 400 }] }, 105, 106],
  ['nothing when it says nothing', { contentParts: [], tokenCount: 5 }, 0, 0],
  [
    'a tool call, even without a word',
    { contentParts: [{ type: 'tool-call', state: 'call', toolCallId: 'c', toolName: 't', args: 'x'.repeat(8) }] },
    14,
    15,
  ],
])('a stored message costs %s', (_, fields, byDefault, byDeepSeek) => {
  expect(sumCachedTokensFromMessages([message(fields)])).toBe(byDefault)
  expect(sumCachedTokensFromMessages([message(fields)], deepseek)).toBe(byDeepSeek)
})

test('in a sandbox, attachments are only named', () => {
  const files = [file, { ...file, tokenCountMap: { default: 9000 } }]
  // Here 5 is the message with its frame and 85 the mention of two files and a link. The stored
  // 9000 must not enter the sum.
  expect(sumCachedTokensFromMessages([message({ files, links: [link] })], undefined, { sandboxMode: true })).toBe(
    5 + 85,
  )
})

test('an estimate counts what nobody has counted yet, but no file that is only searched', () => {
  const contentParts = [
    { type: 'text' as const, text: 'x'.repeat(40) },
    { type: 'reasoning' as const, text: 'y'.repeat(40) },
  ]
  const files = [{ ...file, ragMode: 'session-retrieval' as const, tokenCountMap: { default: 9000 } }]
  const [input, output] = (['input', 'output'] as const).map(mode =>
    estimateTokensFromMessages([message({ contentParts, files })], mode),
  )
  // Reasoning counts only in the output, where it adds 10 to the 11 of the text. The 9000 of the
  // searched file appears in neither sum.
  expect([input, output]).toEqual([4 + 11, 4 + 21])
  // A stored count wins over counting again: 3 and the frame of 4.
  expect(estimateTokensFromMessages([message({ contentParts, tokenCountMap: { default: 3 } })])).toBe(7)
  expect(estimateTokensFromMessages([])).toBe(0)
})
