/*
 * Mounts the hook on a real page through a component that draws nothing and hands the hook's
 * latest return value to the variable `thread`. The tests call its methods directly, then poll
 * that variable until the expected state has been rendered. `create` plays the caller's part, so
 * each test decides what it resolves to, when it does, or whether it fails.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { showOnPage } from '../../../render/theme/test-page'
import { type UndoableThreadStart, useUndoableThreadStart } from './use-undoable-thread-start'

const create = vi.fn<() => Promise<(() => Promise<unknown>) | undefined>>()
const onError = vi.fn()
let thread: UndoableThreadStart | undefined

function Box() {
  thread = useUndoableThreadStart(create, onError)
  return null
}

beforeEach(async () => {
  vi.clearAllMocks()
  thread = undefined
  showOnPage(<Box />)
  // A test that began before the first render would find `thread` undefined, and its `?.` calls
  // would quietly do nothing.
  await expect.poll(() => thread?.pending).toBe(false)
})

const see = (state: Partial<UndoableThreadStart>) => expect.poll(() => thread).toMatchObject(state)

test('a double click begins one thread, and a second one takes it back once', async () => {
  const rollback = vi.fn(async () => {})
  create.mockResolvedValue(rollback)
  // Both calls come from the same render, so `pending` can't have changed between them; it is the
  // hook's ref that turns the second one away.
  await Promise.all([thread?.start(), thread?.start()])
  await see({ canRollback: true, pending: false })
  await Promise.all([thread?.rollback(), thread?.rollback()])
  await see({ canRollback: false, pending: false })
  expect([create.mock.calls.length, rollback.mock.calls.length]).toEqual([1, 1])
})

test('the way back is offered for five seconds', async () => {
  create.mockResolvedValue(async () => {})
  await thread?.start()
  await see({ canRollback: true })
  const offered = performance.now()
  await see({ canRollback: false })
  expect(performance.now() - offered).toBeGreaterThan(4000)
})

test('whoever has written before a slow start ends is offered nothing', async () => {
  let finish = (_: () => Promise<void>) => {}
  create.mockReturnValue(
    new Promise(resolve => {
      finish = resolve
    }),
  )
  const starting = thread?.start()
  await see({ pending: true })
  // `create` is still open, so there is no offer to clear yet. The running start itself has to
  // remember that it was dismissed.
  thread?.dismissUndo()
  finish(async () => {})
  await starting
  await see({ canRollback: false, pending: false })
})

test('a failure is told, and people can try again', async () => {
  create.mockRejectedValueOnce(new Error('The disk is full'))
  await thread?.start()
  expect(onError).toHaveBeenCalledOnce()
  create.mockResolvedValue(async () => {})
  await thread?.start()
  await see({ canRollback: true, pending: false })
})
