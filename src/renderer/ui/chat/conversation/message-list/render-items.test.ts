/*
 * Checks which rows buildMessageRenderItems makes of a list of messages, and which row objects
 * survive a second call.
 */
import { expect, test } from 'vitest'
import type { Message } from '../../../../../shared/session/message'
import { buildMessageRenderItems } from './render-items'

/**
 * The start of the id decides the rest: "u" makes a user, anything else an assistant.
 */
const message = (id: string): Message => ({
  id,
  role: id.startsWith('u') ? 'user' : 'assistant',
  contentParts: [],
  ...(id.startsWith('fork') && { isForkMarker: true }),
})

test.each([
  ['', ''],
  ['u1', 'group-u1:u1'],
  ['u1 a1 u2 a2 a3', 'u1:u1 a1:a1 group-u2:u2,a2 a3:a3'],
  ['u1 fork', 'u1:u1 fork:fork'],
  ['a1 a2', 'a1:a1 a2:a2'],
])('the messages "%s" make the rows "%s"', (ids, rows) => {
  const items = buildMessageRenderItems(ids.split(' ').filter(Boolean).map(message))
  const described = items.map(({ key, messages }) => `${key}:${messages.map(({ id }) => id)}`)
  expect(described.join(' ')).toBe(rows)
})

test('a message that did not change keeps its row', () => {
  const messages = ['a1', 'u1', 'a2'].map(message)
  const [first, last] = buildMessageRenderItems(messages)
  // The row of u1 and a2 is a group, which is built anew at each call, while a1 is the same object
  // and finds its cached row.
  const [sameFirst, newLast] = buildMessageRenderItems(messages.with(2, message('a2')))
  expect(sameFirst).toBe(first)
  expect(newLast).not.toBe(last)
})
