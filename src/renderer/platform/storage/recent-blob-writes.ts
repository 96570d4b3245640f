// A blob is written before the message that will refer to it, so the clean-up of unused blobs leaves new ones alone.

/** No caller asks about a longer time. */
export const LONGEST_WINDOW = 600_000

/** The time of the latest write by key, the latest last. */
const writes = new Map<string, number>()

export function trackBlobWrite(key: string): void {
  const now = Date.now()
  writes.delete(key)
  writes.set(key, now)
  for (const [oldest, time] of writes) {
    if (now - time <= LONGEST_WINDOW) break
    writes.delete(oldest)
  }
}

export function getRecentlyWrittenBlobKeys(windowMs: number): Set<string> {
  return new Set([...writes.keys()].filter(key => isBlobRecentlyWritten(key, windowMs)))
}

export function isBlobRecentlyWritten(key: string, windowMs: number): boolean {
  const time = writes.get(key)
  return time !== undefined && Date.now() - time <= windowMs
}
