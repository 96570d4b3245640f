// The browser brings local storage to disk up to a minute late, and gives it up where the disk is full. So entries that
// people would miss have a second copy among the stored values, which are on disk soon. After a crash the newer one counts.
// Each has a revision of its own beside it: of several changes the browser may lose an earlier one and keep a later one.
import { z } from 'zod'
import { storage } from '../storage'
import { attempt, keepLocally } from './local-storage'

const KEY = 'parlane-latest-entries'
const REVISION = 'parlane.revision-of-'
/** Older ones have long been on disk in local storage, or in a copy of it. */
const MOST_ENTRIES = 100

const EntrySchema = z.object({ revision: z.number(), text: z.string().nullable() })
const EntriesSchema = z.record(z.string(), EntrySchema)
type Entry = z.infer<typeof EntrySchema>

/** The latest changes, numbered. */
let latest: Record<string, Entry> = {}
let revision = 0

/** Changes an entry of the local storage; null removes it. */
export function keepTwice(name: string, text: string | null): void {
  revision = Math.max(revision, readRevision(name)) + 1
  const entry = { revision, text }
  const entries = Object.entries({ ...latest, [name]: entry }).sort(([, a], [, b]) => b.revision - a.revision)
  latest = Object.fromEntries(entries.slice(0, MOST_ENTRIES))
  for (const [old] of entries.slice(MOST_ENTRIES)) keepLocally(REVISION + old, undefined)
  storage.setItem(KEY, latest)
  write(name, entry)
}

/** Before anybody reads such an entry: brings those up to date that the browser had not brought to disk. */
export async function recallLatestEntries(): Promise<void> {
  const stored = EntriesSchema.safeParse(await storage.getItem(KEY, null)).data ?? {}
  latest = { ...stored, ...latest }
  for (const [name, entry] of Object.entries(stored)) {
    revision = Math.max(revision, entry.revision)
    if (entry.revision > readRevision(name)) write(name, entry)
  }
}

function write(name: string, { revision, text }: Entry): void {
  attempt(`keep ${name}`, () => {
    if (text === null) localStorage.removeItem(name)
    else localStorage.setItem(name, text)
    localStorage.setItem(REVISION + name, String(revision))
  })
}

const readRevision = (name: string) =>
  Number(attempt('read a revision', () => localStorage.getItem(REVISION + name)) ?? 0)
