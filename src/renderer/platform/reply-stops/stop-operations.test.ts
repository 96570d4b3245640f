/*
 * Checks that a running stop is shared, that a failed one can be repeated, and that stops go away
 * with their reply or chat. The operations are kept in the module and outlast a test, so both
 * chats used here are cleared after each one.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  clearMessageGenerationStopOperation,
  clearSessionGenerationStopOperations,
  getGenerationStopStatus,
  messageStopOperationKey,
  sessionStopOperationKey,
  startGenerationStop,
  subscribeGenerationStopOperations,
} from './stop-operations'

const key = messageStopOperationKey('chat', 'reply')

afterEach(() => {
  for (const id of ['chat', 'chats']) clearSessionGenerationStopOperations(id)
})

test('a stop runs once however often it is asked for, and can be repeated after a failure', async () => {
  // Throws before there is a promise; the async wrapper in startGenerationStop turns that into a
  // rejection as well.
  const stop = vi.fn(() => {
    throw new Error('full')
  })
  const first = startGenerationStop(key, stop)
  expect(startGenerationStop(key, stop)).toBe(first)
  expect(getGenerationStopStatus(key)).toBe('stopping')
  await expect(first).rejects.toThrow('full')
  expect(getGenerationStopStatus(key)).toBe('failed')

  await startGenerationStop(key, () => 'done')
  expect(stop).toHaveBeenCalledTimes(1)
  expect(getGenerationStopStatus(key)).toBe('idle')
})

test('a stop whose reply has finished meanwhile does not come back when it fails', async () => {
  const stopping = startGenerationStop(key, () => Promise.reject(new Error('late')))
  // With the operation gone, the failure handler no longer finds its own one under the key and
  // sets no status.
  clearMessageGenerationStopOperation('chat', 'reply')
  await expect(stopping).rejects.toThrow('late')
  expect(getGenerationStopStatus(key)).toBe('idle')
})

test('a deleted chat takes its stops along and leaves those of others', () => {
  // The id chats begins with chat, so comparing bare beginnings would clear this stop too.
  const others = messageStopOperationKey('chats', 'reply')
  for (const stopped of [key, sessionStopOperationKey('chat'), others]) {
    void startGenerationStop(stopped, () => new Promise(() => {}))
  }
  const changed = vi.fn()
  const unsubscribe = subscribeGenerationStopOperations(changed)
  clearSessionGenerationStopOperations('chat')
  // Finds nothing left to delete and so must not call the listener again.
  clearSessionGenerationStopOperations('chat')
  unsubscribe()
  expect(changed).toHaveBeenCalledTimes(1)
  expect([key, sessionStopOperationKey('chat'), others].map(getGenerationStopStatus)).toEqual([
    'idle',
    'idle',
    'stopping',
  ])
})
