/*
 * Checks how a conversation is reordered and then joined into turns before a model gets it.
 * Conversations are written as short id strings, turned into messages and turned back for
 * comparison. The first table looks at order alone, the second at the roles and texts that are
 * left after joining.
 */
import { expect, test } from 'vitest'
import type { Message, MessageContentPart } from '../../../shared/session/message'
import { orderSteeredMessagesForModel, sequenceMessages } from './sequence-messages'
import { readMessage, readMessages, writeMessages } from './test-conversations'

const text = (value: string): MessageContentPart => ({ type: 'text', text: value })
const call: MessageContentPart = { type: 'tool-call', state: 'result', toolCallId: 'c', toolName: 'find' }

test.each([
  ['u1 a1 u8', 'stop', 'u1 u8 a1'],
  ['u1 a1 u8', 'steered', 'u1 a1 u8'],
  ['u1 a1 s1 u8 u9 a2', 'stop', 'u1 u8 u9 a1 s1 a2'],
  ['s1 u8 a1', 'stop', 's1 u8 a1'],
])('%s, with u8 and u9 sent into a reply that ended with "%s", becomes %s', (before, finishReason, after) => {
  // Ids compare as strings, so u8 and u9 pass while u1 and all a and s ids stay below. The finish
  // reason lands on user messages too, where the ordering does not read it.
  const messages = readMessages(before).map(message =>
    message.id > 'u7' ? { ...message, steered: true } : { ...message, finishReason },
  )
  expect(writeMessages(orderSteeredMessagesForModel(messages))).toBe(after)
})

/** What a model gets to read: role and texts. */
const describe = (messages: Message[]) =>
  messages.map(({ role, contentParts }) => [
    role,
    ...contentParts.map(part => ('text' in part ? part.text : part.type)),
  ])

// Ids are not compared, as joined turns have none worth fixing. In the quoted case one trailing
// line break is cut first, so "Hi\nthere\n" splits into three lines, the last one an empty quote
// line, and two breaks are put back.
test.each<[string, Message[], unknown]>([
  [
    'turns of one side are joined',
    readMessages('u1 u2 a1 a2 u3'),
    [
      ['user', 'u1', 'u2'],
      ['assistant', 'a1', 'a2'],
      ['user', 'u3'],
    ],
  ],
  [
    'system messages come first, as one',
    readMessages('u1 y1 a1 y2'),
    [
      ['system', 'y1', 'y2'],
      ['user', 'u1'],
      ['assistant', 'a1'],
    ],
  ],
  ['a system message alone is the question', readMessages('y1 y2'), [['user', 'y1', 'y2']]],
  [
    'an empty reply is left out',
    [readMessage('u1'), { ...readMessage('a1'), contentParts: [] }, readMessage('u2')],
    [['user', 'u1', 'u2']],
  ],
  [
    'a reply at the start is quoted',
    [{ ...readMessage('a1'), contentParts: [text('Hi\nthere\n\n')] }, readMessage('u1'), readMessage('a2')],
    [
      ['user', '> Hi\n> there\n> \n\n', 'u1'],
      ['assistant', 'a2'],
    ],
  ],
  [
    'a tool call at the start gets a question',
    [{ ...readMessage('a1'), contentParts: [call] }, readMessage('u1')],
    [
      ['user', 'OK.'],
      ['assistant', 'tool-call'],
      ['user', 'u1'],
    ],
  ],
])('%s', (_, messages, expected) => expect(describe(sequenceMessages(messages))).toEqual(expected))
