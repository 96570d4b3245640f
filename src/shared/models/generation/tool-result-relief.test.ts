/*
 * Checks which tool results are cleared as a run grows, and what sizes that decision rests on. The
 * main test plays the steps of one run through a single relief function, since that function
 * remembers how far it has cleared. The others look at the estimate and at the clearing of one
 * message.
 */
import type { ModelMessage, ToolModelMessage } from 'ai'
import { expect, test } from 'vitest'
import { estimateModelMessageTokens, type ToolResultOutput } from './message-size'
import { createMidRunToolResultRelief, stubToolMessage, TOOL_RESULT_STUB_TEXT } from './tool-result-relief'

const tool = (output: ToolResultOutput): ToolModelMessage => ({
  role: 'tool',
  content: [{ type: 'tool-result', toolCallId: 'id', toolName: 'read', output }],
})
const text = (length: number) => tool({ type: 'text', value: 'x'.repeat(length) })
/**
 * Counted by its length, this would be about 350,000 tokens.
 */
const picture = tool({
  type: 'content',
  value: [{ type: 'image-data', data: 'A'.repeat(1_400_000), mediaType: 'image/png' }],
})
const question: ModelMessage = { role: 'user', content: 'Why?' }

/** Which messages of the list were cleared. */
function cleared(before: ModelMessage[], after: ModelMessage[] | undefined): number[] {
  // A message left alone is the same object as before, so identity tells the cleared ones apart;
  // no list at all means that nothing was cleared.
  return (after ?? before).flatMap((message, index) => {
    if (message === before[index]) return []
    expect(JSON.stringify(message)).toContain(TOOL_RESULT_STUB_TEXT)
    return index
  })
}

test('a run near its limit loses its oldest results first, the newest never, and what is cleared stays so', () => {
  // Each result counts for about 10,000 tokens; clearing starts at 27,000.
  const relieve = createMidRunToolResultRelief({ thresholdTokens: 30_000 })
  // The last one alone comes to about 25,000 tokens, so everything before it has to go.
  const results = [text(40_000), text(40_000), text(40_000), text(40_000), text(100_000)] as const
  const steps = [
    [question, results[0], results[1]],
    [question, results[0], results[1], results[2]],
    [question, results[0], results[1], results[2], results[3]],
    [question, results[0], results[1], results[2], results[3], results[4]],
    [question, results[0], results[1]],
  ]
  // In the fourth step, keeping two results would leave about 35,000 tokens, so only the newest
  // stays. The fifth is small again, yet both its results are cleared, because the boundary never
  // moves back.
  expect(steps.map(step => cleared(step, relieve(step)))).toEqual([[], [1], [1, 2], [1, 2, 3, 4], [1, 2]])
})

test('pictures count by their area, not by the length of their text', () => {
  const photo: ModelMessage = { role: 'user', content: [{ type: 'image', image: new Uint8Array(2_000_000) }] }
  for (const message of [photo, picture]) {
    expect(estimateModelMessageTokens(message)).toBeGreaterThan(1500)
    expect(estimateModelMessageTokens(message)).toBeLessThan(1600)
  }
  // The saving is taken from the 6,000 characters that stand for the picture, not from its 1.4
  // million.
  expect(stubToolMessage(picture).savedChars).toBeLessThan(6100)
})

// 400 characters are still left alone. At 401 the stub text of 94 takes their place, which saves
// 307.
test.each<[string, ToolResultOutput, number]>([
  ['an output of 400 characters', { type: 'text', value: 'x'.repeat(400 - '{"type":"text","value":""}'.length) }, 0],
  ['one of 401', { type: 'text', value: 'x'.repeat(401 - '{"type":"text","value":""}'.length) }, 307],
  ['an error', { type: 'error-text', value: 'x'.repeat(10_000) }, 0],
])('clearing %s saves %d characters', (_, output, savedChars) => {
  const message = tool(output)
  const stubbed = stubToolMessage(message)
  expect(stubbed.savedChars).toBe(savedChars)
  // When nothing is saved, the very same object has to come back, because sizes are cached by
  // object.
  expect(stubbed.message === message).toBe(savedChars === 0)
})

test('a threshold of 0 clears nothing', () => {
  expect(createMidRunToolResultRelief({ thresholdTokens: 0 })([text(1000)])).toBeUndefined()
})
