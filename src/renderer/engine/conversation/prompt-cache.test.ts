/*
 * Checks when changing a conversation deserves a question, first for whole conversations and then
 * for deleting each message in turn. The messages are built from small helpers, and one compaction
 * point is passed throughout; it matters only where its summary and boundary message occur.
 */
import { expect, test } from 'vitest'
import type { Message, MessageContentPart } from '../../../shared/session/message'
import { shouldConfirmPromptCacheBreak, shouldConfirmPromptCacheBreakForDelete } from './prompt-cache'

const text = (length: number): MessageContentPart[] => [{ type: 'text', text: 'x'.repeat(length) }]
const call: MessageContentPart[] = [{ type: 'tool-call', state: 'result', toolCallId: 'c', toolName: 'read' }]
/**
 * The role follows from the first letter of the id, 'a' for assistant and otherwise user; fields
 * in more come last and override it.
 */
const message = (id: string, contentParts: MessageContentPart[], more?: Partial<Message>): Message => {
  return { id, role: id.startsWith('a') ? 'assistant' : 'user', contentParts, ...more }
}
/**
 * Its 9000 characters alone would pass the limit of 4000, so the short talk shows that system text
 * is not counted.
 */
const system = message('s', text(9000), { role: 'system' })
const running = message('a2', [], { generating: true })
const summary = message('a0', text(1), { isSummary: true })
const points = [{ summaryMessageId: 'a0', boundaryMessageId: 'u0', createdAt: 1 }]

// The limit is inclusive: 3998 + 1 stays below 4000, 3999 + 1 reaches it. A running reply is not
// part of what was sent, yet it proves that the question was asked.
test.each<[string, boolean, Message[]]>([
  ['nobody has asked yet', false, [message('u1', text(5000))]],
  ['a short talk', false, [system, message('u1', text(3998)), message('a1', text(1))]],
  ['a long talk', true, [system, message('u1', text(3999)), message('a1', text(1))]],
  ['a long question that is being answered', true, [message('u1', text(5000)), running]],
  ['a tool was used', true, [message('u1', text(1)), message('a1', call)]],
  ['earlier messages were summarised', true, [message('u0', text(1)), summary, message('u1', text(1))]],
])('%s: worth a question in work mode is %s', (_, isAsked, messages) => {
  expect(shouldConfirmPromptCacheBreak('work', messages, { compactionPoints: points })).toBe(isAsked)
  expect(shouldConfirmPromptCacheBreak('chat', messages, { compactionPoints: points })).toBe(false)
})

test('only deleting an earlier message is worth a question, and only where the model then sees something else', () => {
  const messages = [
    message('first', text(1)),
    message('u0', text(1)),
    summary,
    message('u1', text(1)),
    message('a1', call),
    message('u2', text(1)),
  ]
  const listAsked = (shown: Message[]) =>
    shown
      .map(({ id }) => id)
      .filter(id => shouldConfirmPromptCacheBreakForDelete('work', shown, id, { compactionPoints: points }))
  // Without the last message that it covers, a summary no longer counts.
  expect(listAsked(messages)).toEqual(['u0', 'a0', 'u1', 'a1'])
  // Now u0 is the last message besides the summary. Deleting it still counts, because the summary
  // a0 goes with it.
  expect(listAsked(messages.slice(0, 3))).toEqual(['u0', 'a0'])
})
