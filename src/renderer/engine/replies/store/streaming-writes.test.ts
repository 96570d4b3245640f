/*
 * Checks the order of writes and the pace of drawing without any storage or screen. The
 * coordinator tests hold each write open until they end it by hand, so they decide what is in
 * flight when the next request comes. The last test feeds growing states to the display queue and
 * moves a fake clock.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { ShownReplies } from './shown-replies'
import { StreamingWriteCoordinator } from './streaming-write-coordinator'

/** Writes that the test ends, and the names of those that were begun. */
function createWrites() {
  const begun: string[] = []
  const ends = new Map<string, (error?: Error) => void>()
  // A name enters `begun` only when the coordinator really calls the write. Ending one that has
  // not begun does nothing.
  const write = (name: string) => () => {
    begun.push(name)
    return new Promise<void>((resolve, reject) => ends.set(name, error => (error ? reject(error) : resolve())))
  }
  return { begun, write, end: (name: string, error?: Error) => ends.get(name)?.(error) }
}

test('of the checkpoints that wait only the newest is written, also after a failed one', async () => {
  const coordinator = new StreamingWriteCoordinator()
  const { begun, write, end } = createWrites()
  const first = coordinator.scheduleCheckpoint('reply', write('first'))
  const replaced = coordinator.scheduleCheckpoint('reply', write('replaced'))
  const last = coordinator.scheduleCheckpoint('reply', write('last'))
  await replaced
  end('first', new Error('full'))
  await expect(first).rejects.toThrow('full')
  // The failed write starts the waiting one before its own caller hears of the error, so there is
  // already something to end here.
  end('last')
  await last
  expect(begun).toEqual(['first', 'last'])
})

test('nothing older is written once a reply has ended', async () => {
  const coordinator = new StreamingWriteCoordinator()
  const { begun, write, end } = createWrites()
  const running = coordinator.scheduleCheckpoint('reply', write('running'))
  const waiting = coordinator.scheduleCheckpoint('reply', write('waiting'))
  const terminal = coordinator.persistTerminal('reply', write('end'))
  await waiting
  const second = coordinator.persistTerminal('reply', write('second end'))
  // Both calls return without starting their write; if one did start, nobody would end it and the
  // test would hang here.
  await coordinator.scheduleCheckpoint('reply', write('late'))
  await coordinator.runCacheUpdate('reply', write('late cache'))
  expect(coordinator.isTerminalRequested('reply')).toBe(true)
  expect(begun).toEqual(['running'])

  end('running', new Error('full'))
  await expect(running).rejects.toThrow('full')
  // The end begins only some promise turns after the running write has failed, and `end('end')`
  // would be lost before that.
  await vi.waitFor(() => expect(begun).toEqual(['running', 'end']), 20_000)
  end('end')
  await Promise.all([terminal, second])
  expect(begun).toEqual(['running', 'end'])
  // The mark goes away with the idle record, so the same key can be written again.
  expect(coordinator.isTerminalRequested('reply')).toBe(false)
})

beforeEach(() => {
  vi.useFakeTimers()
  return () => void vi.useRealTimers()
})

test('a growing reply is shown at once, then once per drawing, and not after its end', () => {
  const shown: string[] = []
  const replies = new ShownReplies<string>(reply => shown.push(reply))
  // 'a' is shown at once and starts the 16 ms timer; 'ab' waits and is overwritten by 'abc'.
  for (const state of ['a', 'ab', 'abc']) replies.update('chat:1', state)
  expect(shown).toEqual(['a'])
  vi.advanceTimersByTime(16)
  expect(shown).toEqual(['a', 'abc'])
  replies.update('chat:1', 'abcd')
  replies.update('other:1', 'x')
  replies.update('other:1', 'xy')
  replies.flush('chat')
  expect(shown).toEqual(['a', 'abc', 'x', 'abcd'])
  replies.drop('other:1')
  vi.advanceTimersByTime(100)
  expect(shown).toEqual(['a', 'abc', 'x', 'abcd'])
})
