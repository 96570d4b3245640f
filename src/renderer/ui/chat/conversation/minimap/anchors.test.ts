/*
 * Pins down which messages become anchors of the rail, which reply each is paired with, and when
 * the anchors of an earlier list may be reused. The first test compares finished anchors for small
 * chats; the second builds no anchors and compares only lists of messages. Both make their
 * messages with one helper, and the second depends on which objects two lists share.
 */
import { expect, test } from 'vitest'
import type { Message } from '../../../../../shared/session/message'
import { buildMinimapAnchors, canReuseMinimapAnchorsDuringGeneration } from './anchors'

/**
 * Empty text gives no content parts at all. `more` is spread last, so it can override what stands
 * before it.
 */
const say = (id: string, role: Message['role'], text: string, more: Partial<Message> = {}): Message => ({
  id,
  role,
  contentParts: text ? [{ type: 'text', text }] : [],
  ...more,
})

const question = say('q', 'user', 'Why?')
const summary = say('s', 'assistant', 'They spoke', { isSummary: true })
const backgroundTask: Message['backgroundTask'] = {
  id: 't',
  type: 'image_generation',
  status: 'completed',
  recordId: 'r',
  startedAt: 0,
  finishedAt: 1,
  elapsedMs: 1,
  summary: 'Done',
}

// In the fifth chat the search from 'Why?' stops at the next user message, so 'So' goes to 'And?'
// alone.
test.each<[string, Message[], [string, string | undefined][]]>([
  ['a reply', [question, say('a', 'assistant', 'So')], [['Why?', 'So']]],
  [
    'the first of two replies',
    [question, say('a', 'assistant', 'So'), say('b', 'assistant', 'Or so')],
    [['Why?', 'So']],
  ],
  [
    'a reply that is being written',
    [question, say('a', 'assistant', 'So', { generating: true })],
    [['Why?', undefined]],
  ],
  ['a summary before the reply', [question, summary, say('a', 'assistant', 'So')], [['Why?', 'So']]],
  [
    'a question without a reply',
    [question, say('q2', 'user', 'And?'), say('a', 'assistant', 'So')],
    [
      ['Why?', undefined],
      ['And?', 'So'],
    ],
  ],
  ['only messages that no person wrote', [summary, say('n', 'user', 'Done', { backgroundTask })], []],
])('the rail shows %s', (_, messages, expected) => {
  expect(buildMinimapAnchors(messages).map(({ text, assistantText }) => [text, assistantText])).toEqual(expected)
})

test('the rail is built anew when a reply ends or a message changes, and not for each piece of a reply', () => {
  const reply = (text: string, generating: boolean) => say('a', 'assistant', text, { generating })
  const growing = [question, reply('S', true)]
  expect(canReuseMinimapAnchorsDuringGeneration(growing, [question, reply('So', true)])).toBe(true)
  expect(canReuseMinimapAnchorsDuringGeneration(growing, [question, reply('So', false)])).toBe(false)
  // Messages are compared by identity: a copy of the question counts as a change though its
  // content is equal.
  expect(canReuseMinimapAnchorsDuringGeneration(growing, [{ ...question }, reply('So', true)])).toBe(false)
  expect(canReuseMinimapAnchorsDuringGeneration(growing, [...growing, summary])).toBe(false)
})
