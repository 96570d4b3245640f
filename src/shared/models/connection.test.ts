import { expect, test } from 'vitest'
import { openConnection } from './connection'

const MEGABYTE = 1024 * 1024

test.each([
  ['a line without an end is given up', 'text/event-stream', 0, /has no end/],
  ['an answer of any length is read when it has lines', 'text/event-stream', 10, 'read'],
  ['pictures in one answer may be as long as they like', 'application/json', 0, 'read'],
])('%s', async (_, type, linesEndWith, outcome) => {
  const piece = new Uint8Array(MEGABYTE).fill(120)
  piece[MEGABYTE - 1] = linesEndWith
  let sent = 0
  const endless = new ReadableStream({
    pull: controller => (sent++ < 60 ? controller.enqueue(piece) : controller.close()),
  })
  const answer = new Response(endless, { headers: { 'content-type': type } })
  const { body } = await openConnection({ url: 'http://a.test' }, async () => answer)
  const read = async () => {
    for await (const _ of body!);
    return 'read'
  }
  expect(await read().catch(error => error.message)).toMatch(outcome)
})
