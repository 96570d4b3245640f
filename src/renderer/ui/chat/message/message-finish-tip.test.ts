/*
 * Checks which ended messages get a tip and which stay without one, by laying a few fields over an
 * otherwise plain assistant reply.
 */
import { expect, test } from 'vitest'
import type { Message } from '../../../../shared/session/message'
import { translate } from '../../../locales/translate'
import { getMessageFinishTip } from './message-finish-tip'

// The last column is a pattern and not the full sentence; undefined means that no tip may appear.
test.each([
  ['the length limit', { finishReason: 'length' }, /length limit/],
  ['an error that says nothing else', { finishReason: 'error' }, /interrupted by an error/],
  ['an error that is shown by itself', { finishReason: 'error', errorCode: 10003 }, undefined],
  ['a normal end', { finishReason: 'stop' }, undefined],
  ['a reply that is being written', { finishReason: 'length', generating: true }, undefined],
  ["a person's message", { finishReason: 'length', role: 'user' }, undefined],
])('%s', (_, fields, tip) => {
  // The fields come last so that a row can replace the role.
  const message = { id: 'a', role: 'assistant', contentParts: [], ...fields } as Message
  const text = getMessageFinishTip(message, translate)
  if (tip) expect(text).toMatch(tip)
  else expect(text).toBeUndefined()
})
