/*
 * Tests both sides of trying again: withRetries with a model whose doGenerate fails each time, and
 * isRetryableStatusError, which decides from a failure whether another attempt makes sense. Fake
 * timers stand in for the clock, so the waits take no real time while Date.now still advances with
 * them.
 */
import { APICallError, type LanguageModelV4 } from '@ai-sdk/provider'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ApiError, MidStreamApiError, NetworkError } from '../../errors/errors'
import { isRetryableStatusError } from './provider-errors'
import { withRetries } from './retries'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('five attempts, each wait twice as long as the one before', async () => {
  const startedAt = Date.now()
  const attempts: number[] = []
  const failure = new ApiError('busy', '', 503)
  const doGenerate = () => {
    attempts.push(Date.now() - startedAt)
    return Promise.reject(failure)
  }
  const retries: number[] = []
  const reply = withRetries({ doGenerate } as unknown as LanguageModelV4, ({ attempt }) =>
    retries.push(attempt),
  ).doGenerate({
    prompt: [],
  })
  // Attached before the timers run, because the rejection comes while they do and would otherwise
  // count as unhandled.
  const outcome = expect(reply).rejects.toBe(failure)
  await vi.runAllTimersAsync()
  await outcome
  // The waits of 1000, 2000, 4000 and 8000 ms add up to these times.
  expect(attempts).toEqual([0, 1000, 3000, 7000, 15_000])
  // The callback gets the number of the attempt to come, so the first one is not reported.
  expect(retries).toEqual([2, 3, 4, 5])
})

const callError = (statusCode?: number) => new APICallError({ message: '', url: '', requestBodyValues: {}, statusCode })
// The failure in mid-reply has the same 503 as the busy service, yet its type rules it out before
// the status is read.
test.each<[string, unknown, boolean]>([
  ['too many requests', callError(429), true],
  ['a refusal', callError(400), false],
  ['a call without a status', callError(), false],
  ['a busy service', new ApiError('busy', '', 503), true],
  ['an address that does not exist', new ApiError('not found', '', 404), false],
  ['a failure in mid-reply', new MidStreamApiError('', '', 503), false],
  ['an error event of the stream', { message: 'busy', code: '529' }, true],
  ['an error event with a word for a code', { message: 'no', code: 'invalid' }, false],
  ['a lost connection', new NetworkError('', ''), false],
  ['nothing', undefined, false],
])('%s: tried again or not', (_, error, expected) => expect(isRetryableStatusError(error)).toBe(expected))
