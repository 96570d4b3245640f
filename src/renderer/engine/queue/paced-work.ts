import { getLogger } from '../../platform/logging/logger'
import { keepPageFor } from '../../platform/work-under-way'

/**
 * What came of one piece of work: it is done and the next may follow, the chat is busy with something else, people have
 * to decide something first, or there is nothing to do.
 */
export type Outcome = 'done' | 'busy' | 'undecided' | 'idle'

export interface PacedWorkOptions {
  /** For the log. */
  name: string
  /** Does the next piece of work for a chat. A failure is tried again. */
  doNext(chatId: string): Promise<Outcome>
  /** After the last attempt. */
  giveUp(chatId: string): void
}

interface Pace {
  isWoken: boolean
  /** Ends the rest that the work is taking. */
  wake(): void
  failures: number
  deferrals: number
}

const RETRY_DELAY_MS = 1000
const MAX_RETRY_DELAY_MS = 30_000
const MAX_ATTEMPTS = 10

/** In milliseconds: twice as long each time. */
export function retryDelay(count: number): number {
  return Math.min(RETRY_DELAY_MS * 2 ** count, MAX_RETRY_DELAY_MS)
}

/**
 * Work that has to wait for a chat and may fail: piece by piece, one at a time for each chat, with growing rests. It
 * keeps the page, except while it waits for people.
 */
export class PacedWork {
  private readonly paces = new Map<string, Pace>()

  constructor(private readonly options: PacedWorkOptions) {}

  /** There may be something to do now. */
  wake(chatId: string): void {
    // Whoever wakes it may be the last who has kept the page until now.
    void keepPageFor(new Promise(resolve => setTimeout(resolve)))
    const pace = this.paces.get(chatId)
    if (!pace) return void this.run(chatId)
    pace.isWoken = true
    pace.wake()
  }

  private async run(chatId: string): Promise<void> {
    const pace: Pace = { isWoken: false, wake() {}, failures: 0, deferrals: 0 }
    this.paces.set(chatId, pace)
    for (;;) {
      const outcome = await keepPageFor(this.goOn(chatId, pace))
      if (outcome === 'idle') return
      await rest(pace, retryDelay(pace.deferrals++))
    }
  }

  /** Works and rests until there is nothing to do, or people have to decide. */
  private async goOn(chatId: string, pace: Pace): Promise<'idle' | 'undecided'> {
    for (;;) {
      pace.isWoken = false
      const outcome = await this.attempt(chatId)
      if (outcome === 'done') {
        pace.failures = 0
        pace.deferrals = 0
      } else if (outcome === 'busy') {
        await rest(pace, retryDelay(pace.deferrals++))
      } else if (outcome === 'failed' && ++pace.failures < MAX_ATTEMPTS) {
        await rest(pace, retryDelay(pace.failures))
      } else if (outcome === 'failed') {
        this.options.giveUp(chatId)
        pace.failures = 0
      } else if (!pace.isWoken) {
        if (outcome === 'idle') this.paces.delete(chatId)
        return outcome
      }
    }
  }

  private async attempt(chatId: string): Promise<Outcome | 'failed'> {
    try {
      return await this.options.doNext(chatId)
    } catch (error) {
      getLogger(this.options.name).error('It failed and will be tried again:', error)
      return 'failed'
    }
  }
}

async function rest(pace: Pace, milliseconds: number): Promise<void> {
  if (pace.isWoken) return
  let timer: ReturnType<typeof setTimeout> | undefined
  await new Promise<void>(resolve => {
    pace.wake = resolve
    timer = setTimeout(resolve, milliseconds)
  })
  clearTimeout(timer)
}
