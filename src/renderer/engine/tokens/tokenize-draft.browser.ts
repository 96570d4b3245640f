/*
 * Sends texts through the worker and compares its counts with direct calls on the page, for both
 * tokenizers. Further tests cover batches, the precedence of drafts over long texts, and the fixed
 * cost of a role.
 */
import { countTokens } from 'gpt-tokenizer/encoding/cl100k_base'
import { expect, test } from 'vitest'
import { estimateDeepSeekTokens } from './deepseek-tokens'
import { tokenizeDraftOffMainThread, tokenizeTextsOffMainThread } from './tokenize-draft'

const { signal } = new AbortController()

/** Longer than a piece of the worker's, with words, emoji and ideographs across every place where it may cut. */
const long = 'Zwölf Boxkämpfer 😀 jagen 中文 Viktor\n\n'.repeat(6000)

test.each([
  ['nothing', ''],
  ['a word', 'Hello'],
  ['what a tokenizer reads as a sign of its own', 'It ends with <|endoftext|>'],
  ['a long text', long],
])('the worker counts %s as the tokenizers do', async (_, text) => {
  const [byDefault, byDeepSeek] = await Promise.all([
    tokenizeDraftOffMainThread(text, 'default', signal),
    tokenizeDraftOffMainThread(text, 'deepseek', signal),
  ])
  // The empty set makes "<|endoftext|>" plain text, as in the worker; by default the library
  // throws on it.
  expect(byDefault).toBe(countTokens(text, { disallowedSpecial: new Set() }))
  expect(byDeepSeek).toBe(estimateDeepSeekTokens(text))
})

test('many texts are counted together, each by itself', async () => {
  const texts = ['one', long, '', 'two words']
  const counts = await tokenizeTextsOffMainThread(texts, 'default', signal)
  // The empty text has to keep its place with a 0, or later counts would move to the wrong texts.
  // The long one has 222,000 code units, so the worker takes it in four pieces.
  expect(counts).toEqual(texts.map(text => countTokens(text)))
})

test('a draft is counted while a long text still is', async () => {
  const order: string[] = []
  // The long text is asked for first. The draft can overtake it only because the worker pauses
  // between pieces and then takes up the newest request.
  const counts = [
    tokenizeDraftOffMainThread(long.repeat(4), 'default', signal, { lowPriority: true }).then(() => order.push('long')),
    tokenizeDraftOffMainThread('draft', 'default', signal).then(() => order.push('draft')),
  ]
  await Promise.all(counts)
  expect(order).toEqual(['draft', 'long'])
})

test('each role of a message is one token', () => {
  // getFrameTokens adds a fixed 1 for the role with the default tokenizer, and would be off if
  // this changed.
  expect(['system', 'user', 'assistant', 'tool'].map(role => countTokens(role))).toEqual([1, 1, 1, 1])
})
