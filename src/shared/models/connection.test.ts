/*
 * Feeds `openConnection` invented answers through its `send` argument, so no network is needed,
 * and checks when it gives up: on length, on silence, and never at the cost of other timers.
 */
import { expect, test, vi } from 'vitest'
import { openConnection } from './connection'

const MEGABYTE = 1024 * 1024

test.each([
  ['a line without an end is given up', 'text/event-stream', 0, 60, /has no end/],
  ['an answer of any length is read when it has lines', 'text/event-stream', 10, 200, 'read'],
  ['one answer may hold many pictures', 'application/json', 0, 100, 'read'],
  ['an answer that is longer than any pictures is given up', 'application/json', 10, 200, /has no end/],
])('%s', async (_, type, linesEndWith, megabytes, outcome) => {
  const piece = new Uint8Array(MEGABYTE).fill(120)
  // The last byte decides, as 120 is no line feed. With 10 here each piece ends its line and the
  // count returns to 0; with 0 the line passes 32 MB at piece 33. JSON is measured as a whole, up
  // to 128 MB.
  piece[MEGABYTE - 1] = linesEndWith
  let sent = 0
  const endless = new ReadableStream({
    pull: controller => (sent++ < megabytes ? controller.enqueue(piece) : controller.close()),
  })
  const answer = new Response(endless, { headers: { 'content-type': type } })
  const { body } = await openConnection({ url: 'http://a.test' }, async () => answer)
  const read = async () => {
    for await (const _ of body!);
    return 'read'
  }
  expect(await read().catch(error => error.message)).toMatch(outcome)
})

test('an answer that comes faster than it is read leaves everything else its turn', async () => {
  let left = 200
  const fast = new ReadableStream({
    pull: controller => (left-- > 0 ? controller.enqueue(new Uint8Array(10)) : controller.close()),
  })
  const { body } = await openConnection({ url: 'http://a.test' }, async () => new Response(fast))
  let turns = 0
  const timer = setInterval(() => turns++)
  // Some 200 ms of busy reading, with a turn for the timer after about every 30.
  for await (const _ of body!) for (const end = performance.now() + 1; performance.now() < end; );
  clearInterval(timer)
  expect(turns).toBeGreaterThan(2)
})

test('a service that keeps silent is given up, also when the clock is set back meanwhile', async () => {
  // Only the first reading is ahead, the one `watchSilence` starts from. Its check pulls that back
  // to the present and waits another 50 ms.
  vi.spyOn(Date, 'now').mockReturnValueOnce(Date.now() + 1e11)
  const never = ({ signal }: { signal: AbortSignal }) =>
    new Promise<never>((_, fail) => signal.addEventListener('abort', () => fail(signal.reason)))
  await expect(openConnection({ url: 'http://a.test', silenceLimitMs: 50 }, never)).rejects.toThrow('does not answer')
})
