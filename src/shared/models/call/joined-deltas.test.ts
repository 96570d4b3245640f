/*
 * Feeds prepared parts through withJoinedDeltas and compares what a reader receives. The helper
 * join puts the parts into a stream behind a minimal model, then reduces each part it reads to its
 * delta, or to its type where it has none. A null in the list holds the source back until the
 * reader has taken a part, so deliveries are separated without a timer.
 */
import type { LanguageModelV4, LanguageModelV4StreamPart } from '@ai-sdk/provider'
import { expect, test } from 'vitest'
import { withJoinedDeltas } from './joined-deltas'

/** What a reader gets of parts that are all there at once; at a null the service pauses until the rest was read. */
async function join(parts: (LanguageModelV4StreamPart | null)[], failure?: Error) {
  const waiting = [...parts]
  let goOn = () => {}
  const stream = new ReadableStream<LanguageModelV4StreamPart>({
    async pull(controller) {
      if (waiting[0] === null) {
        await new Promise<void>(resolve => {
          goOn = resolve
        })
      }
      // At a pause the first shift removes the null and the second gives the part behind it. With
      // an empty list both give undefined, and the stream fails or closes.
      const part = waiting.shift() ?? waiting.shift()
      if (part) controller.enqueue(part)
      else if (failure) controller.error(failure)
      else controller.close()
    },
  })
  const model = { specificationVersion: 'v4', doStream: async () => ({ stream }) } as unknown as LanguageModelV4
  const result = await withJoinedDeltas(model).doStream({ prompt: [] })
  const read: string[] = []
  try {
    for await (const part of result.stream) {
      read.push('delta' in part ? part.delta : part.type)
      goOn()
    }
  } catch (error) {
    read.push(String(error))
  }
  return read
}

const text = (delta: string, more = {}) => ({ type: 'text-delta', id: '1', delta, ...more }) as const
const thought = (delta: string) => ({ type: 'reasoning-delta', id: '2', delta }) as const
const signed = { providerMetadata: { google: { thoughtSignature: 's' } } }

test('pieces that come together are one, in their order and apart from others', async () => {
  expect(await join([thought('a'), thought('b'), text('c'), text('d'), { type: 'text-end', id: '1' }])).toEqual([
    'ab',
    'cd',
    'text-end',
  ])
  expect(await join([text('a'), null, text('b'), text('c')])).toEqual(['a', 'bc'])
  // The signed "b" may not be added to "a", and "c" has another id than "b", so three pieces stay
  // three.
  expect(await join([text('a'), text('b', signed), text('c', { id: '3' })])).toEqual(['a', 'b', 'c'])
})

test('a failure comes behind all that came before it', async () => {
  expect(await join([text('a'), text('b')], new Error('cut'))).toEqual(['ab', 'Error: cut'])
})
