/*
 * Pins down what reaches a model beside the plain conversation: where reminders of the time go,
 * what the system prompt gains, and that shortened texts keep their characters whole. The first
 * two parts use hand-made messages with times counted in minutes, so that each gap can be read off
 * the numbers. The last sends one oversized text through six ways of shortening and holds them all
 * to the same checks.
 */
import { describe, expect, test, vi } from 'vitest'
import type { ChatStreamPart } from '../../../shared/models/call/model-call'
import type { Message, MessageToolCallPart } from '../../../shared/session/message'
import { truncateWithMarker } from '../../core/agent-texts/identity'
import { getMessageText } from '../../core/session/message-text'
import { readMessage } from '../../core/session/test-conversations'
import { flattenToolCallPart } from '../../core/session/tool-calls-as-text'
import { stubToolResultPart } from '../../engine/context/clean-tool-results'
import { createInitialState, processStreamChunk } from '../../engine/replies/run/stream-chunks'
import { truncateOutput, truncateToBudget } from '../tools/output/bounds'
import { informModel } from './inform-model'
import { insertTimeGapReminders } from './time-gap-reminders'

test('the model hears the time after every pause', () => {
  const minute = 60_000
  const at = (id: string, time: number): Message => ({ ...readMessage(id), timestamp: time * minute })
  const messages = [at('u1', 30), at('a1', 90), at('u2', 119), at('u3', 149), at('s1', 900), readMessage('u4')]
  // The anchor is one millisecond, not zero minutes, so u1 at minute 30 falls just short of a
  // 30-minute gap and gets no reminder.
  const timed = (now: number) =>
    insertTimeGapReminders(messages, { now: now * minute, anchorTimestamp: 1 }).map(({ id }) => id)
  const reminder = (time: number) => `time-gap-reminder-${time * minute}`
  // u2 comes 29 minutes after a1 and gets nothing, u3 comes 30 after u2 and does. a1 comes 60
  // after u1, but only a user's message can be followed by a reminder. The 900 of s1 must not
  // become the anchor, so the end is measured from 149: 29 minutes at 178, 30 at 179.
  expect(timed(178)).toEqual(['u1', 'a1', 'u2', 'u3', reminder(149), 's1', 'u4'])
  expect(timed(179)).toEqual(['u1', 'a1', 'u2', 'u3', reminder(149), 's1', 'u4', reminder(179)])
  // With neither a timed message nor an anchor there is nothing to measure a pause from, however
  // late it is.
  expect(insertTimeGapReminders([readMessage('u1')], { now: 9e9 })).toHaveLength(1)
})

describe('what a model is told beside the conversation', () => {
  const minute = 60_000
  const copilot = readMessage('u0')
  const context: Message[] = [
    { ...copilot, role: 'system', contentParts: [{ type: 'text', text: 'Be kind.' }] },
    { ...readMessage('u1'), timestamp: 100 * minute },
    { ...readMessage('a1'), timestamp: 101 * minute },
  ]
  const inform = (now: number, instructions: string, withMetadata: boolean) => {
    // informModel takes no time from its caller, and the reminders fall back to Date.now(), so the
    // clock itself has to be set. The call is synchronous, which is why the real clock can return
    // right after it.
    vi.useFakeTimers({ now: now * minute })
    const informed = informModel(context, { modelId: 'm', instructions, messages: context, withMetadata })
    vi.useRealTimers()
    return informed.map(message => getMessageText(message))
  }

  // The newest message is from minute 101: both 102 and 109 are too close to it for a reminder,
  // and the start is read from the messages, not from the clock.
  test('stays the same from one request to the next', () => {
    const [prompt, ...others] = inform(102, 'Look first.', true)
    expect(prompt).toMatch(/^Be kind\.\n\n.*Look first\..*Current model: m\nConversation started: 1970-01-01/s)
    expect(inform(109, 'Look first.', true)).toEqual([prompt, ...others])
  })

  test('is no more than how to use its tools when people want it so', () => {
    // 898 minutes have passed, yet no reminder follows: without metadata informModel returns
    // before it gets to them.
    expect(inform(999, 'Look first.', false)).toEqual(['Be kind.\n\nLook first.', 'u1', 'a1'])
    expect(inform(999, '', false)).toEqual(['Be kind.', 'u1', 'a1'])
  })
})

/** Emoji take two places each, and behind the "x" every cut at an even place would go through one. */
const emoji = `x${'😀'.repeat(20_000)}`
const call: MessageToolCallPart = { type: 'tool-call', state: 'result', toolCallId: 'c', toolName: 't' }
test.each<[string, () => unknown]>([
  ['a tool call told as text', () => flattenToolCallPart({ ...call, args: emoji, result: emoji })],
  ['the arguments of an old tool call', () => stubToolResultPart({ ...call, args: emoji }).args],
  ['a persona', () => truncateWithMarker(emoji, 100, 'Copilot')],
  ['the output of a script', () => [100, 102].map(length => truncateOutput(emoji, length))],
  ['the output of a command', () => [100, 101, 102, 103].map(length => truncateToBudget(emoji, length))],
  [
    'a large tool result',
    async () => {
      const result = { type: 'tool-result', toolCallId: 'c', toolName: 't', output: emoji } as ChatStreamPart
      const store = { onFileReceived: async () => '', onLargeToolResult: async () => 'key' }
      return (await processStreamChunk(result, createInitialState([call]), store)).state.contentParts
    },
  ],
])('%s is not cut inside a character', async (_, cut) => {
  const text = JSON.stringify(await cut())
  expect(text).toContain('😀')
  // The input is 40,001 places long, so this fails for a way of shortening that let it through
  // uncut.
  expect(text.length).toBeLessThan(5000)
  expect(text).not.toMatch(/\\ud/)
})
