/*
 * Checks the bookkeeping of stop operations through the status of their keys and the calls of one
 * notify mock. Each test gets a fresh StopOperations, since entries would otherwise carry over
 * under the shared key.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { messageStopOperationKey, StopOperations, sessionStopOperationKey } from './stop-operations'

const key = messageStopOperationKey('chat', 'reply')

const changed = vi.fn()
let stops: StopOperations
beforeEach(() => {
  stops = new StopOperations(changed)
})

test('a stop runs once however often it is asked for, and can be repeated after a failure', async () => {
  const stop = vi.fn(() => {
    throw new Error('full')
  })
  const first = stops.startGenerationStop(key, stop)
  expect(stops.startGenerationStop(key, stop)).toBe(first)
  // The stop has thrown already, but inside an async function, so it became a rejection. Its
  // handler runs in a later microtask, and until then the status stays 'stopping'.
  expect(stops.getGenerationStopStatus(key)).toBe('stopping')
  await expect(first).rejects.toThrow('full')
  expect(stops.getGenerationStopStatus(key)).toBe('failed')

  await stops.startGenerationStop(key, () => 'done')
  expect(stop).toHaveBeenCalledTimes(1)
  expect(stops.getGenerationStopStatus(key)).toBe('idle')
})

test('a stop whose reply has finished meanwhile does not come back when it fails', async () => {
  const stopping = stops.startGenerationStop(key, () => Promise.reject(new Error('late')))
  // Removes the entry before the rejection is handled; the handler then no longer finds its own
  // operation under the key and writes no 'failed'.
  stops.clearMessageGenerationStopOperation('chat', 'reply')
  await expect(stopping).rejects.toThrow('late')
  expect(stops.getGenerationStopStatus(key)).toBe('idle')
})

test('a deleted chat takes its stops along and leaves those of others', () => {
  // Begins with 'chat' too, so only the separator behind the id keeps the prefix match from taking
  // it.
  const others = messageStopOperationKey('chats', 'reply')
  for (const stopped of [key, sessionStopOperationKey('chat'), others]) {
    void stops.startGenerationStop(stopped, () => new Promise(() => {}))
  }
  changed.mockClear()
  stops.clearSessionGenerationStopOperations('chat')
  stops.clearSessionGenerationStopOperations('chat')
  expect(changed).toHaveBeenCalledTimes(1)
  expect([key, sessionStopOperationKey('chat'), others].map(name => stops.getGenerationStopStatus(name))).toEqual([
    'idle',
    'idle',
    'stopping',
  ])
})
