/*
 * Follows a stored conversation to what a model gets: selection by compaction and message limit,
 * clearing of old tool results, and the overflow check that rests on the model's context window.
 * Conversations are written as strings of ids, which readMessages turns into messages and
 * writeMessages turns back, so a whole selection is compared as one string. In these ids y is the
 * system message, u a user's, a an assistant's and s a summary. The overflow test also sets the
 * shared model registry and unsets it at its end.
 */
import { expect, test } from 'vitest'
import { setRuntimeRegistry } from '../../../shared/models/registry/model-registry'
import type { Message, MessageToolCallPart } from '../../../shared/session/message'
import type { CompactionPoint } from '../../../shared/session/session'
import { readMessage, readMessages, writeMessages } from '../../core/session/test-conversations'
import { applyToolCleanup, findRecentRoundsStartIndex } from './clean-tool-results'
import { checkOverflow } from './context-pressure'
import { findContextWindow } from './context-window'
import { prepareContextMessages } from './prepare-context-messages'
import { selectContextMessages } from './select-context'

/**
 * Points made without a time are equally old, which the case of equal ones needs.
 */
const point = (summaryMessageId: string, boundaryMessageId: string, createdAt = 1): CompactionPoint => ({
  summaryMessageId,
  boundaryMessageId,
  createdAt,
})

// In the third case the point of time 2 wins: s2 replaces everything up to a2, and s2 is skipped
// in the rest, so that it does not appear twice. In the last case s9 is not among the messages, so
// the older point applies.
test.each<[string, string, CompactionPoint[], string]>([
  ['no summary counts without its compaction', 'u1 a1 s1 u2', [], 'u1 a1 u2'],
  ['a summary stands for what it covers', 'y1 u1 a1 s1 u2 a2', [point('s1', 'a1')], 'y1 s1 u2 a2'],
  ['the newest applies', 'u1 a1 s1 u2 a2 s2 u3', [point('s1', 'a1', 1), point('s2', 'a2', 2)], 's2 u3'],
  ['of equal ones the first', 'u1 a1 s1 u2 a2 s2 u3', [point('s1', 'a1'), point('s2', 'a2')], 's1 u2 a2 u3'],
  ['one whose summary is gone does not', 'u1 a1 s1 u2', [point('s1', 'a1', 1), point('s9', 'u2', 2)], 's1 u2'],
])('%s', (_, messages, compactionPoints, selected) => {
  expect(writeMessages(selectContextMessages(readMessages(messages), { compactionPoints }))).toBe(selected)
})

// a1 and a2 fall out for their error fields, a4 as a fork marker and a5 as still generating. u2 is
// stored after a3 but has to come out before it.
test('failed and unfinished replies are left out, and a steering message comes before the reply that heard it', () => {
  const messages = [
    readMessage('u1'),
    { ...readMessage('a1'), error: 'no connection' },
    { ...readMessage('a2'), errorCode: 10001 },
    readMessage('a3'),
    { ...readMessage('u2'), steered: true },
    { ...readMessage('a4'), isForkMarker: true },
    { ...readMessage('a5'), generating: true },
  ]
  expect(writeMessages(selectContextMessages(messages))).toBe('u1 u2 a3')
})

test('a message limit keeps the system message and cuts in blocks, so that most requests begin alike', () => {
  const conversation = Array.from({ length: 12 }, (_, index) => `u${index + 1}`)
  const keep = (count: number, maxContextMessageCount: number) => {
    const messages = readMessages(['y0', ...conversation.slice(0, count)].join(' '))
    return writeMessages(selectContextMessages(messages, { maxContextMessageCount }))
  }
  // Limit 6 makes a window of 7 and a step of ceil(7 / 4) = 2. Eight messages are one too many,
  // yet two are cut and 6 stay; with nine, two are cut and 7 stay. The beginning therefore moves
  // at every second message. The 1 taken off is the system message.
  expect([7, 8, 9, 10, 11, 12].map(count => keep(count, 6).split(' ').length - 1)).toEqual([7, 6, 7, 6, 7, 6])
  expect(keep(9, 6).slice(0, 5)).toBe('y0 u3')
  // Limit 0 still leaves a window of 1, the newest message.
  expect(keep(10, 0)).toBe('y0 u10')
  // The space after u1 matters: without it u10 would match too.
  expect(keep(12, Number.MAX_SAFE_INTEGER)).toMatch(/^y0 u1 /)
})

const call = (fields: Partial<MessageToolCallPart> = {}): MessageToolCallPart => ({
  type: 'tool-call',
  state: 'result',
  toolCallId: 'c',
  toolName: 'read',
  result: 'long text',
  ...fields,
})
/**
 * The call replaces the parts that the message had.
 */
const withCall = (message: Message, part = call()): Message => ({ ...message, contentParts: [part] })

// The unanswered u4 is not counted as a round. Fewer rounds than asked for give 0, so everything
// is recent; zero rounds give the length of the list, so nothing is.
test.each([
  ['u1 a1 u2 a2 u3 a3 u4', 2, 2],
  ['u1 a1 u2 a2 u3 u4', 1, 2],
  ['u1 a1 a2', 2, 0],
  ['a1 a2', 1, 0],
  ['u1 a1', 0, 2],
])('in "%s" the latest %i rounds start at %i', (messages, rounds, start) => {
  expect(findRecentRoundsStartIndex(readMessages(messages), rounds)).toBe(start)
})

test('old tool results make room, and tell how to get them back', () => {
  const conversation = readMessages('u1 a1 a2 a3 u2 a4 u3 a5 u4').map(message => {
    return message.role === 'assistant' ? withCall(message) : message
  })
  // 2001 characters of arguments are one more than what stays whole, so this call must come out
  // with a preview of 500.
  conversation[2] = withCall(conversation[2]!, call({ resultStorageKey: 'key', args: 'x'.repeat(2001) }))
  // A paused call has to keep its state, even in a round old enough to be cleared.
  conversation[3] = withCall(conversation[3]!, call({ state: 'paused' }))
  const cleaned = applyToolCleanup(conversation, 'stub-old-results')
  expect(cleaned[1]?.contentParts).toEqual([
    call({
      result: {
        _cleared: true,
        note: 'Old tool result cleared to save context space. Call the tool again if this result is needed.',
      },
    }),
  ])
  const stub = cleaned[2]?.contentParts[0]
  expect(stub).toMatchObject({ args: { preview: 'x'.repeat(500) }, result: { fullResultFileKey: 'key' } })
  // The key moves into the stub's result, where the model can read it.
  expect(stub).not.toHaveProperty('resultStorageKey')
  expect(cleaned.slice(3)).toEqual(conversation.slice(3))

  // With a1 and a2 preserved and a3 paused nothing is left to clear, and the very same array must
  // come back, not a copy.
  expect(applyToolCleanup(conversation, 'stub-old-results', 2, ['a1', 'a2'])).toBe(conversation)
  expect(applyToolCleanup(conversation, 'none')).toBe(conversation)
  const short = [withCall(readMessage('a1'), call({ args: 'x'.repeat(2000) }))]
  expect(applyToolCleanup(short, 'stub-old-results', 0)[0]?.contentParts[0]).toMatchObject({ args: 'x'.repeat(2000) })
})

test('the clean-up is decided by what was selected', () => {
  // Selection drops a2 because it is still generating, which makes the selected list differ from
  // the stored one.
  const messages = [readMessage('u1'), withCall(readMessage('a1')), { ...readMessage('a2'), generating: true }]
  const context = prepareContextMessages(messages, {
    keepToolCallRounds: 0,
    // Had the function been given the stored messages, it would have seen "u1 a1 a2" and answered
    // 'none'.
    toolCleanupMode: selected => (writeMessages(selected) === 'u1 a1' ? 'stub-old-results' : 'none'),
  })
  expect(context[1]?.contentParts[0]).toMatchObject({ result: { _cleared: true } })
  expect(prepareContextMessages([{ ...readMessage('a2'), generating: true }])).toEqual([])
})

// An id is shortened from its end, and only at one of the separators, so "gpt-4o-2024-08-06"
// passes "gpt-4o-2024-08" and "gpt-4o-2024" before it meets "gpt-4o". "gpt-4omni" has no separator
// after "gpt-4", so it can only shrink to "gpt", which is unknown.
test.each([
  ['GPT-4o', 3],
  ['gpt-4o-2024-08-06', 3],
  ['gpt-4o:free', 3],
  ['gpt-4omni', undefined],
  ['gpt-4-turbo', 2],
])('the context window of %s', (modelId, window) => {
  const windows = new Map([
    ['gpt-4', 2],
    ['gpt-4o', 3],
  ])
  expect(findContextWindow(modelId, windows)).toBe(window)
})

test('a context overflows at a share of what the reply leaves free', () => {
  const check = (tokens: number, contextWindow?: number, compactionThreshold?: number) =>
    checkOverflow({ tokens, modelId: 'seer-2', settings: { compactionThreshold }, contextWindow })
  // Exactly the threshold is still no overflow; one token more is.
  expect(check(57_600)).toMatchObject({ isOverflow: false, contextWindow: 128_000, thresholdTokens: 57_600 })
  expect(check(57_601).isOverflow).toBe(true)
  expect(check(1, 40_000, 0.5)).toMatchObject({ thresholdTokens: 10_000 })
  expect(check(0, 40_000)).toMatchObject({ isOverflow: false, contextWindow: undefined })
  expect(check(1, 0)).toMatchObject({ isOverflow: false, contextWindow: 0, thresholdTokens: undefined })

  // "seer-2" extends "Seer" at a hyphen, so the window is found although neither the case nor the
  // whole id agrees.
  const seer = { modelId: 'Seer', name: 'Seer', type: 'chat', capabilities: [], contextWindow: 40_000, maxOutput: 0 }
  // The type is given again here because in the constant above it widens to string.
  setRuntimeRegistry({ maker: { Seer: { ...seer, type: 'chat' } } })
  expect(check(1).contextWindow).toBe(40_000)
  // The registry is shared by the whole module, so it must not outlive the test.
  setRuntimeRegistry(undefined)
})
