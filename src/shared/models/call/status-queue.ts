import type { RetryingStatus } from './model-call'

/** Statuses on their way to the reader of a stream, who can wait for the next one. */
export class StatusQueue {
  private readonly statuses: RetryingStatus[] = []
  private readonly waiters = new Set<() => void>()
  private version = 0

  push(status: RetryingStatus) {
    this.statuses.push(status)
    this.version++
    for (const wake of this.waiters) wake()
    this.waiters.clear()
  }

  shift(): RetryingStatus | undefined {
    return this.statuses.shift()
  }

  getVersion(): number {
    return this.version
  }

  /** Done at the next `push`, or at once when something came since `version` or still waits here. */
  waitForChange(version: number): { done: Promise<void>; cancel: () => void } {
    if (version !== this.version || this.statuses.length) return { done: Promise.resolve(), cancel: () => {} }
    let wake = () => {}
    const done = new Promise<void>(resolve => {
      wake = resolve
    })
    this.waiters.add(wake)
    return { done, cancel: () => this.waiters.delete(wake) }
  }
}
