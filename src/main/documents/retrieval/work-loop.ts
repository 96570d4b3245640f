import { setTimeout as wait } from 'node:timers/promises'
import type { Logger } from '../../logging/logger'

const PAUSE_AFTER_FAILURE = 13_000

/** Works in the background as long as there is something to do, and sleeps until somebody wakes it. */
export class WorkLoop {
  private readonly stopping = new AbortController()
  readonly signal = this.stopping.signal
  private wakeUp = () => {}

  constructor(
    /** False when there was nothing to do. */
    private readonly work: () => Promise<boolean>,
    private readonly log: Logger,
    /** In milliseconds, between two pieces of work. */
    private readonly pause = 0,
  ) {}

  start(): void {
    this.run().catch(error => {
      if (!this.signal.aborted) this.log.error('The worker ended:', error)
    })
  }

  /** There is something to do. */
  wake(): void {
    this.wakeUp()
  }

  stop(): void {
    this.stopping.abort()
  }

  private async run(): Promise<void> {
    const { signal } = this
    while (!signal.aborted) {
      const woken = new Promise<void>(resolve => {
        this.wakeUp = resolve
      })
      try {
        if (!(await this.work())) await woken
        else if (this.pause) await wait(this.pause, undefined, { signal })
      } catch (error) {
        signal.throwIfAborted()
        this.log.error('The worker failed:', error)
        await wait(PAUSE_AFTER_FAILURE, undefined, { signal })
      }
    }
  }
}
