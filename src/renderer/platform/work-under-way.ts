let running = 0

/**
 * Keeps the page until the work has come to its end, whichever that is: a window that people close meanwhile only hides.
 * For work that would be left half done, such as a reply; what waits for people is none.
 */
export async function keepPageFor<Result>(work: Promise<Result>): Promise<Result> {
  if (running++ === 0) globalThis.parlaneBridge?.setWorking(true)
  try {
    return await work
  } finally {
    if (--running === 0) globalThis.parlaneBridge?.setWorking(false)
  }
}
