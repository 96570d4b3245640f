/*
 * Runs the SDK's loop of steps over a mock model that answers each request with the same tool
 * call, and counts the requests to see where the loop ends. The tool throws the error under test,
 * which reaches the stop condition as a tool-error item. A table then checks the recognition by
 * name alone.
 */
import { stepCountIs, streamText, tool } from 'ai'
import { MockLanguageModelV4, simulateReadableStream } from 'ai/test'
import { expect, test } from 'vitest'
import { z } from 'zod'
import { isPersistentToolCallPauseError, stopWhenPersistentToolCallPause } from './pause-errors'

test('a paused call ends the loop of steps, an ordinary failure does not', async () => {
  const run = async (error: Error) => {
    const usage = {
      inputTokens: { total: 1, noCache: 1, cacheRead: 0, cacheWrite: 0 },
      outputTokens: { total: 1, text: 1, reasoning: 0 },
    }
    const model = new MockLanguageModelV4({
      doStream: async () => ({
        stream: simulateReadableStream({
          chunks: [
            { type: 'tool-call', toolCallId: 'call', toolName: 'ask', input: '{}' },
            { type: 'finish', finishReason: { unified: 'tool-calls', raw: 'tool-calls' }, usage },
          ],
        }),
      }),
    })
    const ask = tool({
      inputSchema: z.object({}),
      execute: async (): Promise<string> => {
        throw error
      },
    })
    const result = streamText({
      model,
      prompt: 'Hello',
      tools: { ask },
      stopWhen: [stepCountIs(3), stopWhenPersistentToolCallPause()],
    })
    await result.consumeStream()
    return model.doStreamCalls.length
  }
  // Only the name sets this error apart. Without the pause, stepCountIs(3) would end the run, as
  // it does for the ordinary failure below.
  expect(await run(Object.assign(new Error('wait'), { name: 'UserExecApprovalPausedError' }))).toBe(1)
  expect(await run(new Error('broken'))).toBe(3)
})

// The bare string is a known name, but not an object that has one, so it doesn't count.
test.each([
  [{ name: 'AppActionApprovalPausedError' }, true],
  [{ name: 'AbortError' }, false],
  ['ToolCallLimitPausedError', false],
  [null, false],
])('knows %o by its name: %s', (value, expected) => expect(isPersistentToolCallPauseError(value)).toBe(expected))
