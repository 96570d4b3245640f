/*
 * Holds tasks open by hand to show that the lock queues within a chat but not across chats.
 */
import { expect, test } from 'vitest'
import { withSessionGenerationLock } from './session-lock'

test('the work of one chat runs in order, also behind a failure, and that of others beside it', async () => {
  const events: string[] = []
  const finish = new Map<string, () => void>()
  const work = (sessionId: string, name: string) =>
    withSessionGenerationLock(sessionId, async () => {
      events.push(name)
      // Runs in the same synchronous stretch as the push above, so a name seen in events has its
      // resolver in the map.
      await new Promise<void>(resolve => finish.set(name, resolve))
      if (name === 'first') throw new Error(name)
      return name
    })
  const first = work('chat', 'first')
  const second = work('chat', 'second')
  const other = work('other', 'other')
  // 'second' was asked for before 'other', yet is missing while 'first' is open.
  await expect.poll(() => events).toEqual(['first', 'other'])
  finish.get('other')?.()
  expect(await other).toBe('other')
  finish.get('first')?.()
  await expect(first).rejects.toThrow('first')
  await expect.poll(() => events).toEqual(['first', 'other', 'second'])
  finish.get('second')?.()
  expect(await second).toBe('second')
})
