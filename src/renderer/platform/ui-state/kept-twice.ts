// The browser brings local storage to disk up to a minute late, and gives it up where the disk is full. So entries that
// people would miss have a second copy among the stored values, which are on disk soon. After a crash the newer one counts.
import { z } from 'zod'
import { storage } from '../storage'
import { attempt } from './local-storage'

const KEY = 'parlane-latest-entries'
const REVISION = 'parlane.latestRevision'
/** Older ones have long been on disk in local storage, or in a copy of it. */
const MOST_ENTRIES = 100

const EntriesSchema = z.record(z.string(), z.object({ revision: z.number(), text: z.string().nullable() }))

/** The latest changes, numbered. */
let latest: z.infer<typeof EntriesSchema> = {}
let revision = 0
/** What the local storage has not taken. Its revision waits for them, or the next start would take its old texts for new. */
const refused = new Set<string>()

/** Changes an entry of the local storage; null removes it. */
export function keepTwice(name: string, text: string | null): void {
  revision = Math.max(revision, readRevision()) + 1
  const entries = Object.entries({ ...latest, [name]: { revision, text } })
  latest = Object.fromEntries(
    entries.sort(([, one], [, other]) => other.revision - one.revision).slice(0, MOST_ENTRIES),
  )
  storage.setItem(KEY, latest)
  write(name, text)
}

/** Before anybody reads such an entry: brings those up to date that the browser had not brought to disk. */
export async function recallLatestEntries(): Promise<void> {
  const stored = EntriesSchema.safeParse(await storage.getItem(KEY, null)).data ?? {}
  const known = readRevision()
  const newer = Object.entries(stored).filter(([, entry]) => entry.revision > known)
  latest = { ...stored, ...latest }
  for (const [name, { text, ...entry }] of newer) {
    revision = Math.max(revision, entry.revision)
    write(name, text)
  }
}

function write(name: string, text: string | null): void {
  refused.add(name)
  attempt(`keep ${name}`, () => {
    if (text === null) localStorage.removeItem(name)
    else localStorage.setItem(name, text)
    refused.delete(name)
    if (refused.size === 0) localStorage.setItem(REVISION, String(revision))
  })
}

const readRevision = () => Number(attempt('read the revision', () => localStorage.getItem(REVISION)) ?? 0)
