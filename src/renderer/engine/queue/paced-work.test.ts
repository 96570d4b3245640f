import { beforeEach, expect, test, vi } from 'vitest'
import { type Outcome, PacedWork } from './paced-work'

beforeEach(() => {
  vi.useFakeTimers()
  return () => void vi.useRealTimers()
})

/** Work that comes out as the test says; notes when each piece was begun. */
function begin(outcomes: (Outcome | 'fails')[]) {
  const begun: number[] = []
  const start = Date.now()
  const setWorking = vi.fn()
  vi.stubGlobal('parlaneBridge', { setWorking })
  const giveUp = vi.fn()
  const work = new PacedWork({
    name: 'test',
    async doNext() {
      begun.push((Date.now() - start) / 1000)
      const outcome = outcomes.shift() ?? 'idle'
      if (outcome === 'fails') throw new Error('no luck')
      return outcome
    },
    giveUp,
  })
  work.wake('chat')
  return { begun, work, giveUp, keepsPage: () => setWorking.mock.lastCall?.[0] }
}

test('it rests longer each time, also after failures, and gives up after ten of them', async () => {
  const { begun, giveUp } = begin(['busy', 'busy', 'done', ...Array<'fails'>(10).fill('fails'), 'idle'])
  await vi.advanceTimersByTimeAsync(500_000)
  expect(begun).toEqual([0, 1, 3, 3, 5, 9, 17, 33, 63, 93, 123, 153, 183, 183])
  expect(giveUp).toHaveBeenCalledOnce()
})

test('whoever wakes it ends a rest, and is not forgotten while a piece is being done', async () => {
  const { begun, work } = begin(['undecided', 'busy', 'idle'])
  await vi.advanceTimersByTimeAsync(100)
  work.wake('chat')
  work.wake('chat')
  await vi.advanceTimersByTimeAsync(5000)
  expect(begun[1]).toBe(0.1)
  expect(begun).toHaveLength(3)
  work.wake('chat')
  work.wake('chat')
  await vi.advanceTimersByTimeAsync(100)
  expect(begun).toHaveLength(5)
})

test('it keeps the page while it works or rests, but not while people have to decide', async () => {
  const { work, keepsPage } = begin(['busy', 'undecided', 'busy', 'idle'])
  await vi.advanceTimersByTimeAsync(500)
  expect(keepsPage()).toBe(true)
  await vi.advanceTimersByTimeAsync(1000)
  expect(keepsPage()).toBe(false)
  work.wake('chat')
  await vi.advanceTimersByTimeAsync(100)
  expect(keepsPage()).toBe(true)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(keepsPage()).toBe(false)
})
