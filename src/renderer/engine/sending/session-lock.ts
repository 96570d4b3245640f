import { keepPageFor } from '../../platform/work-under-way'

/** The end of each chat's queue. */
const sessionGenerationTails = new Map<string, Promise<unknown>>()

/**
 * Lets the work on the replies of one chat run one after the other, in the order of the calls.
 *
 * A task that waits here for a second task of its chat waits for ever. So what may run inside the lock has a name that
 * ends in `Unlocked` (three older ones: `WithoutSessionLock`) and stands in a file that imports nothing of what takes it.
 */
export async function withSessionGenerationLock<Result>(
  sessionId: string,
  task: () => Promise<Result>,
): Promise<Result> {
  const earlier = sessionGenerationTails.get(sessionId) ?? Promise.resolve()
  const running = earlier.then(task)
  const tail = running.catch(() => {}) // The caller hears of it, below.
  sessionGenerationTails.set(sessionId, tail)
  try {
    return await keepPageFor(running)
  } finally {
    if (sessionGenerationTails.get(sessionId) === tail) sessionGenerationTails.delete(sessionId)
  }
}
