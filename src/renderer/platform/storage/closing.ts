import type { Bridge } from '../../../bridge/bridge'
import type { StoreStorage } from './store-storage'

type ClosingTask = () => unknown

/** The window closes after two seconds in any case: tasks that take longer must leave time for the storage. */
const LONGEST_TASKS = 1000

const tasks = new Set<ClosingTask>()

/**
 * Runs the task before the storage writes for the last time, so that it can hand over what it still holds. When the
 * page is left without warning, only what the task does before its first wait counts.
 */
export function beforeClosing(task: ClosingTask): () => void {
  const run = () => task()
  tasks.add(run)
  return () => void tasks.delete(run)
}

/** Saves what waits when the main process asks before closing, and when the page is left without that question. */
export function saveOnClosing(storage: StoreStorage, bridge: Pick<Bridge, 'onClosing'>): () => void {
  const stop = bridge.onClosing(async () => {
    const limit = new Promise(resolve => setTimeout(resolve, LONGEST_TASKS))
    await Promise.race([Promise.allSettled(runTasks()), limit])
    await storage.flush()
  })
  const leave = () => {
    for (const running of runTasks()) running.catch(() => {}) // Nobody is left to tell.
    storage.writeWhileLeaving()
  }
  addEventListener('pagehide', leave)
  return () => {
    stop()
    removeEventListener('pagehide', leave)
  }
}

/** Starts every task, whichever fails. */
const runTasks = () => [...tasks].map(async task => task())
