import { reportMainProcessError, sentry } from '../crash-reports/crash-reports'
import { log } from '../logging/logger'

const LONGEST_QUIT = 15_000
const TIME_FOR_LAST_WORDS = 2000

type Step = (again: boolean) => unknown

/** Ends the program: by choice, by signal, or after an error that nobody caught. */
export class ShutDown {
  private readonly steps: Step[] = []
  ending = false
  private handlingFatalMainProcessError = false
  private again = false

  /** Comes first of all, so that no failure of the start leaves the program without it. */
  constructor() {
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
      process.on(signal, () => {
        if (this.ending && signal === 'SIGINT') process.exit(130) // whoever presses it twice is tired of waiting
        void this.quit()
      })
    }
    process.on('uncaughtException', error => void this.failed(error))
    process.on('unhandledRejection', reason => {
      log.error('A failure that nobody handled:', reason)
      report(reason, 'unhandled_rejection')
    })
  }

  /** Adds what must happen when the program ends. The latest step runs first, as it may need the earlier ones. */
  add(step: Step): void {
    this.steps.unshift(step)
  }

  async quit(again = false): Promise<void> {
    this.again ||= again
    if (this.ending) return
    this.ending = true
    setTimeout(() => {
      log.error('Quitting took too long.')
      process.exit(1)
    }, LONGEST_QUIT).unref()
    for (const step of [...this.steps]) {
      try {
        await step(this.again)
      } catch (error) {
        log.error('A step of quitting failed:', error)
      }
    }
    process.exit()
  }

  private async failed(error: unknown): Promise<void> {
    if (this.handlingFatalMainProcessError) process.exit(1)
    this.handlingFatalMainProcessError = true
    log.error('The program ends after an error that nobody caught:', error)
    report(error, 'uncaught_exception')
    setTimeout(() => process.exit(1), TIME_FOR_LAST_WORDS)
    await sentry.flushSentry(TIME_FOR_LAST_WORDS).catch(() => {}) // it ends either way
    process.exit(1)
  }
}

function report(error: unknown, operation: string): void {
  reportMainProcessError(error, { domain: 'application', operation, priority: 'critical', handled: false })
}
