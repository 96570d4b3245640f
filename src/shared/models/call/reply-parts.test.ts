/*
 * Runs lists of chunks through processStreamChunk and compares the content parts that come out.
 * The helper fold starts from EMPTY_REPLY and hands each state on to the next call, with a clock
 * that starts at 1000, so expected times follow from a chunk's place in its list. The two tests at
 * the end check that an earlier state stays as it was and that finishDurations respects a duration
 * already set.
 */
import { expect, test } from 'vitest'
import { ApiError } from '../../errors/errors'
import type { ChatStreamPart } from './model-call'
import { EMPTY_REPLY, finishDurations, processStreamChunk } from './reply-parts'

const text = (value: string) => ({ type: 'text-delta', id: '1', text: value })
const reasoning = (value: string, more = {}) => ({ type: 'reasoning-delta', id: '1', text: value, ...more })
const signature = { providerMetadata: { anthropic: { signature: 'abc' } } }
const call = { toolCallId: 'a', toolName: 'look', input: { at: 1 } }

/** Each chunk comes 10 ms after the one before. */
function fold(chunks: object[]) {
  let state = EMPTY_REPLY
  for (const [index, chunk] of chunks.entries()) {
    state = processStreamChunk(state, chunk as ChatStreamPart, 1000 + index * 10)
  }
  return state.contentParts
}

// In the first case reasoning starts with the second chunk at 1010 and is closed by the text at
// 1030, which makes 20. In the second, the blank pieces at 1000 and 1010 start nothing, so the
// part begins at 1020 with the first word and has no duration, since nothing closes it.
test.each<[string, object[], object[]]>([
  [
    'text, reasoning and text again stay in their order',
    [text('a'), reasoning('why'), reasoning('?'), text('b'), text('c')],
    [
      { type: 'text', text: 'a' },
      { type: 'reasoning', text: 'why?', startTime: 1010, duration: 20 },
      { type: 'text', text: 'bc' },
    ],
  ],
  [
    'blank reasoning waits for a word',
    [reasoning('\n'), reasoning(' '), reasoning('well')],
    [{ type: 'reasoning', text: '\n well', startTime: 1020 }],
  ],
  [
    'blank reasoning before text is dropped',
    [reasoning('\n'), text('a'), reasoning('b')],
    [
      { type: 'text', text: 'a' },
      { type: 'reasoning', text: 'b', startTime: 1020 },
    ],
  ],
  [
    'a signature without words is kept for the provider',
    [{ type: 'reasoning-start' }, { type: 'reasoning-end', ...signature }],
    [{ type: 'reasoning', text: '', startTime: 1010, duration: 0, protocolOnly: true, ...signature }],
  ],
  [
    'a tool that fails without having been called',
    [{ type: 'tool-error', ...call, error: new ApiError('gone') }],
    [
      {
        type: 'tool-call',
        state: 'error',
        toolCallId: 'a',
        toolName: 'look',
        args: { at: 1 },
        result: {
          error: { name: 'ApiError', message: 'API Error: gone', stack: expect.any(String), errorCode: 10001 },
          errorCode: 10001,
          input: { at: 1 },
          toolName: 'look',
        },
      },
    ],
  ],
  [
    'a tool that returns its failure',
    [
      { type: 'tool-call', ...call },
      { type: 'tool-result', ...call, output: new Error('no') },
    ],
    [expect.objectContaining({ state: 'error', result: expect.objectContaining({ message: 'no' }) })],
  ],
  [
    'a service that gives the same id in each step',
    [1, 2].flatMap(output => [
      { type: 'tool-call', ...call },
      { type: 'tool-result', ...call, output },
    ]),
    [expect.objectContaining({ result: 1 }), expect.objectContaining({ result: 2 })],
  ],
])('%s', (_, chunks, parts) => expect(fold(chunks)).toEqual(parts))

test('what a reader holds does not change under its hands', () => {
  const before = processStreamChunk(EMPTY_REPLY, text('a') as ChatStreamPart, 0)
  // The result is dropped on purpose: had the fold lengthened the part in place, the earlier state
  // would now read "ab".
  processStreamChunk(before, text('b') as ChatStreamPart, 0)
  expect(before.contentParts).toEqual([{ type: 'text', text: 'a' }])
})

test('reasoning that came at once keeps its duration of 0 until the reply has ended', () => {
  let state = EMPTY_REPLY
  for (const chunk of [reasoning('well'), { type: 'reasoning-end' }]) {
    state = processStreamChunk(state, chunk as ChatStreamPart, 1000)
  }
  // Both chunks came at 1000, so the duration is 0. If 0 were taken for a missing duration, this
  // call would make it 8000.
  expect(finishDurations(state.contentParts, 9000)).toEqual([
    { type: 'reasoning', text: 'well', startTime: 1000, duration: 0 },
  ])
})
