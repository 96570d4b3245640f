/*
 * Checks the small print in two parts: which labels a message gets for a given state and type of
 * session, and how a time is shortened in relation to now.
 */
import { expect, test } from 'vitest'
import type { Message } from '../../../../shared/session/message'
import type { SessionType } from '../../../../shared/session/session'
import { translate } from '../../../locales/translate'
import { createMessageStats, formatMessageTime } from './message-stats'

/**
 * The timestamp stays off, so that the expected labels do not depend on a clock or time zone.
 */
const everything = {
  showModelName: true,
  showTokenUsed: true,
  showWordCount: true,
  showFirstTokenLatency: true,
  showMessageTimestamp: false,
}

const reply: Message = {
  id: '1',
  role: 'assistant',
  contentParts: [{ type: 'text', text: 'Two words' }],
  model: 'GPT',
  finishReason: 'stop',
  usage: { totalTokens: 120, cachedInputTokens: 20 } as Message['usage'],
  firstTokenLatency: 1234,
}

// Each row changes the finished reply below its limits: a latency of 0 is left out, whereas a
// stored word count of 0 is shown. The failed, canceled and unended replies all keep their usage
// and still show no tokens.
test.each<[string, Partial<Message>, SessionType, string[]]>([
  ['a reply', {}, 'chat', ['GPT', '120 tokens', '20 cached', '2 words', '1.2s']],
  ['a reply that is being written', { generating: true }, 'chat', []],
  ['a failed reply', { error: 'x', firstTokenLatency: 0 }, 'chat', ['GPT', '2 words']],
  ['a canceled reply', { finishReason: 'canceled', model: undefined }, 'chat', ['unknown', '2 words', '1.2s']],
  ['a reply without an end', { finishReason: undefined, wordCount: 0 }, 'chat', ['GPT', '0 words', '1.2s']],
  ['an example', { model: 'unknown', usage: undefined, firstTokenLatency: undefined }, 'chat', ['2 words']],
  ['a question', { role: 'user', model: undefined }, 'chat', ['2 words']],
  ['a picture', { style: 'vivid' }, 'picture', ['GPT', 'vivid']],
])('%s', (_, changes, sessionType, expected) => {
  const stats = createMessageStats({ ...reply, ...changes }, sessionType, everything, translate)
  expect(stats.map(({ label }) => label)).toEqual(expected)
})

test('a time says as much as it has to', () => {
  // Months count from 0, so this is 15 June 2026. It is passed in as now, which keeps the results
  // the same on any day.
  const now = new Date(2026, 5, 15, 18, 30).getTime()
  const at = (...parts: [number, number, number, number, number]) =>
    formatMessageTime(new Date(...parts).getTime(), now)
  expect(at(2026, 5, 15, 0, 5)).toBe('00:05')
  // One minute before midnight is already another day, however few hours have passed.
  expect(at(2026, 5, 14, 23, 59)).toBe('06-14 23:59')
  expect(at(2025, 11, 31, 23, 59)).toBe('2025-12-31 23:59')
})
