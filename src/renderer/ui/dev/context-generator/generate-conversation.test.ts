/*
 * Tests the generators of placeholder conversations. As their text is random, the tests check what
 * holds for every run: the order of roles, the range of lines, the point at which the target is
 * reached, and the removal of the token counts.
 */
import { expect, test } from 'vitest'
import { getMessageText } from '../../../core/session/message-text'
import {
  generateConversation,
  generateFakeMessage,
  generateToTargetTokens,
  MESSAGE_LENGTH_PRESETS,
  stripEstimatedTokens,
  sumTokens,
} from './generate-conversation'

test('a conversation has as many messages as were asked for, which take turns, below a system prompt', () => {
  const rolesOf = (...options: Parameters<typeof generateConversation>) =>
    generateConversation(...options).map(({ role }) => role)
  expect(rolesOf(4, 'short', false)).toEqual(['user', 'assistant', 'user', 'assistant'])
  // The system prompt is not part of the count: one message asked for gives two.
  expect(rolesOf(1, 'short', true)).toEqual(['system', 'user'])
})

test.each(['short', 'medium', 'long', 'mixed'] as const)('"%s" messages have the promised lines', length => {
  // 300 draws make it all but certain that both ends of the range turn up. For the widest, 1 to
  // 20, the chance of missing one is below one in a million.
  const counts = Array.from(
    { length: 300 },
    () => getMessageText(generateFakeMessage('user', length)).split('\n').length,
  )
  const { min, max } = MESSAGE_LENGTH_PRESETS[length]
  expect([Math.min(...counts), Math.max(...counts)]).toEqual([min, max])
})

test('the message that reaches the target is the last one, and there are 10,000 at most', () => {
  const messages = generateToTargetTokens(2000, 'mixed', true)
  expect(sumTokens(messages)).toBeGreaterThanOrEqual(2000)
  expect(sumTokens(messages.slice(0, -1))).toBeLessThan(2000)
  // The system prompt alone is over 5 tokens, so no message follows it.
  expect(generateToTargetTokens(5, 'long', true)).toHaveLength(1)
  expect(generateToTargetTokens(Number.MAX_SAFE_INTEGER, 'short', true)).toHaveLength(10_000)
})

test('a chat gets the messages as they are, without the counts of the page', () => {
  const messages = generateConversation(3, 'short', true)
  const stripped = stripEstimatedTokens(messages)
  expect(stripped.map(message => ({ ...message, estimatedTokens: expect.any(Number) }))).toEqual(messages)
  // Needed beside the check above, which writes estimatedTokens over whatever is there and would
  // pass even if the counts had stayed.
  expect(stripped.some(message => 'estimatedTokens' in message)).toBe(false)
})
