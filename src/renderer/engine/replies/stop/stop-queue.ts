/** The last stop of each chat. */
const sessionStops = new Map<string, Promise<unknown>>()

/** Lets the stops of one chat run one after the other, whether the earlier one failed or not. */
export async function serializeSessionStop(sessionId: string, task: () => Promise<void>): Promise<void> {
  const earlier = sessionStops.get(sessionId)
  const running = earlier ? earlier.then(task) : task()
  const settled = running.catch(() => {}) // The caller hears of it, below.
  sessionStops.set(sessionId, settled)
  try {
    await running
  } finally {
    if (sessionStops.get(sessionId) === settled) sessionStops.delete(sessionId)
  }
}

/** Whether a stop of the chat has not come to its end. */
export function isSessionStopping(sessionId: string): boolean {
  return sessionStops.has(sessionId)
}
