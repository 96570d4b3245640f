// Lets each write of a road fail in turn: people who lose one thing on a full disk lose the trust in all others.
import { expect } from 'vitest'

/** The doors through which the tested code writes. Each asks for every write, so that none can be forgotten. */
export class WriteDoors {
  /** What was written in the present attempt. */
  readonly names: string[] = []
  private isFailing: ((count: number) => boolean) | undefined

  /** True when this write has to fail. */
  refuses(name: string): boolean {
    if (!this.isFailing) return false
    this.names.push(name)
    return this.isFailing(this.names.length)
  }

  /** Runs it while these writes fail, counted from 1. */
  async failDuring<Result>(isFailing: (count: number) => boolean, act: () => Promise<Result>): Promise<Result> {
    this.names.length = 0
    this.isFailing = isFailing
    try {
      return await act()
    } finally {
      this.isFailing = undefined
    }
  }
}

/** Runs what people do while a write fails, and gives the reason if it has failed. */
export type Attempt = (act: () => Promise<unknown>) => Promise<unknown>

/**
 * Repeats the road while its 1st, 2nd, 3rd … write fails, until none does. Each fails alone, and then once more together
 * with all that follow, as on a disk that stays full. What the road does outside of `attempt` can write.
 */
export async function repeatWhileEachWriteFails(
  doors: WriteDoors,
  road: (attempt: Attempt) => Promise<void>,
): Promise<void> {
  for (const isAlone of [true, false]) {
    for (let failing = 1; ; failing++) {
      let tried = false
      const attempt: Attempt = async act => {
        tried = true
        const isFailing = (count: number) => (isAlone ? count === failing : count >= failing)
        const failure = await doors.failDuring(isFailing, () =>
          act().then(
            () => undefined,
            error => error,
          ),
        )
        if (failure && doors.names.length < failing) throw failure
        return failure
      }
      try {
        await road(attempt)
      } catch (error) {
        const place = `While write ${failing} fails${isAlone ? '' : ' with all that follow'} (${doors.names[failing - 1]})`
        if (error instanceof Error) error.message = `${place}: ${error.message}`
        throw error
      }
      expect(tried).toBe(true)
      if (doors.names.length < failing) {
        expect(failing, 'a road without any write').toBeGreaterThan(1)
        break
      }
    }
  }
}
