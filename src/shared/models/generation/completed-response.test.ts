/*
 * Checks that reasoning turns into text only when it is all that a finished DeepSeek reasoning
 * reply holds.
 */
import { expect, test } from 'vitest'
import type { MessageContentPart } from '../../session/message'
import { normalizeCompletedResponse } from './completed-response'

const thought: MessageContentPart = { type: 'reasoning', text: 'It is 42.', duration: 3 }
const blank: MessageContentPart = { type: 'text', text: ' \n' }
const answer: MessageContentPart = { type: 'text', text: '42' }
const picture: MessageContentPart = { type: 'image', storageKey: 'picture:1' }

test('an answer that came as reasoning becomes the text in its place', () => {
  const parts = normalizeCompletedResponse([thought, blank], 'stop', 'deepseek/deepseek-r1')
  // The blank part doesn't count as an answer, yet keeps its place. `duration` is gone because the
  // text part is built anew.
  expect(parts).toEqual([{ type: 'text', text: 'It is 42.' }, blank])
})

// Each row breaks one condition; in the last, nothing is left once blank parts are filtered out.
test.each([
  ['a reply that was cut off', [thought], 'length', 'deepseek-r1'],
  ['a reply that goes on with tools', [thought], 'tool-calls', 'deepseek-r1'],
  ['another family', [thought], 'stop', 'gpt-5'],
  ['reasoning beside an answer', [thought, answer], 'stop', 'deepseek-r1'],
  ['reasoning beside a picture', [thought, picture], 'stop', 'deepseek-r1'],
  ['an empty reply', [blank], 'stop', 'deepseek-r1'],
])('%s stays as it is', (_, parts, finishReason, modelId) => {
  // `toBe` wants the very array that went in, not an equal copy.
  expect(normalizeCompletedResponse(parts, finishReason, modelId)).toBe(parts)
})
