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

/** What people have picked in forms that are still open: no record names it until they save. */
const pickedInForms = new Set<ReadonlySet<string>>()

/** Gives what to call when the form is gone. Its blobs count as new then, as a record that names them may be on its way. */
export function holdBlobsOfForm(picked: ReadonlySet<string>): () => void {
  pickedInForms.add(picked)
  return () => {
    for (const key of picked) trackBlobWrite(key)
    pickedInForms.delete(picked)
  }
}

export const listBlobsOfForms = (): string[] => [...pickedInForms].flatMap(picked => [...picked])
