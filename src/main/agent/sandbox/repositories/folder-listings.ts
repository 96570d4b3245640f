// Walks through all folders below others, before and after each command. A folder whose time of change is the old one has the
// same entries as before, so only the first walk reads them all.
import { chmodSync, readdirSync, type Stats } from 'node:fs'
import { basename } from 'node:path'
import { setImmediate as letOthersWork } from 'node:timers/promises'
import { at, attempt, describe, isSettled, lstat } from '../byte-paths'

export interface Listing {
  folder: string
  /** By its entries, a folder of git. */
  isGitFolder: boolean
  /** There is a ".git", by which git finds the repository of this folder. */
  hasGitEntry: boolean
  /** Entries with the wanted names, but for links. */
  wanted: readonly string[]
  links: readonly string[]
  /** All entries, but only of what may be a folder of git, and of those in it that tell of an interrupted operation. */
  ofGit: readonly string[]
}

/** Of a rebase, a picked commit and a mail. */
export const OPERATIONS = ['rebase-merge', 'rebase-apply', 'sequencer']
/** Where git once kept the addresses of other repositories, and still looks for them. */
export const OLD_REMOTES = ['remotes', 'branches']

interface KnownListing extends Listing {
  state: string
  /** When the disk was last asked. */
  asked: number
  subfolders: readonly string[]
}

const LONGEST_STEP_MS = 8
const MOST_KNOWN = 300_000

export class FolderListings {
  private readonly known = new Map<string, KnownListing>()

  constructor(private readonly names: readonly string[]) {}

  /**
   * Leaves out the closed folders. With `opens` nothing hides in a folder that its owner can't read. Whoever has just looked
   * says `since` when, and need not ask the disk again. Ends when there are `enough`.
   */
  async walk(
    roots: readonly string[],
    closed: ReadonlySet<string>,
    opens: boolean,
    since = performance.now(),
    enough = Number.POSITIVE_INFINITY,
  ): Promise<Listing[]> {
    const folders = new Set(roots)
    const listings: KnownListing[] = []
    if (this.known.size > MOST_KNOWN) this.known.clear() // some of them have gone
    const pause = createPause()
    for (const folder of folders) {
      const listing = this.list(folder, opens, since)
      if (listing) listings.push(listing)
      if (listings.length >= enough) break
      for (const name of listing?.subfolders ?? []) {
        const path = `${folder}/${name}`
        if (!closed.has(path)) folders.add(path)
      }
      await pause()
    }
    return listings
  }

  listSubfolders(folder: string, since = performance.now()): string[] {
    return this.list(folder, false, since)?.subfolders.map(name => `${folder}/${name}`) ?? []
  }

  private list(folder: string, opens: boolean, since: number): KnownListing | undefined {
    const known = this.known.get(folder)
    if (known && known.asked > since) return known
    const asked = performance.now()
    const stats = lstat(folder)
    if (!stats?.isDirectory()) return undefined
    const state = describe(stats)
    if (known?.state === state) {
      known.asked = asked
      return known
    }
    if (opens) openToOwner(folder, stats)
    const entries = attempt(() => readdirSync(at(folder), { withFileTypes: true, encoding: 'latin1' })) ?? []
    // The file system decides whether capitals count.
    const has = (name: string) => lstat(`${folder}/${name}`) !== undefined
    const isGitFolder = has('HEAD') && (has('commondir') || (has('objects') && has('refs')))
    const listing = {
      folder,
      state,
      asked,
      subfolders: entries.filter(entry => entry.isDirectory()).map(({ name }) => name),
      links: entries.filter(entry => entry.isSymbolicLink()).map(({ name }) => name),
      isGitFolder,
      ofGit:
        isGitFolder || has('index') || [...OPERATIONS, ...OLD_REMOTES].includes(basename(folder))
          ? entries.map(({ name }) => name)
          : [],
      hasGitEntry: has('.git'),
      wanted: entries
        .filter(entry => this.names.includes(entry.name) && !entry.isSymbolicLink())
        .map(({ name }) => name),
    }
    if (isSettled(stats)) this.known.set(folder, listing)
    return listing
  }
}

/** For long work on many things: call it after each of them, so that the program serves people meanwhile. */
export function createPause(): () => Promise<void> | undefined {
  let end = performance.now() + LONGEST_STEP_MS
  return () => {
    if (performance.now() < end) return undefined
    return letOthersWork().then(() => {
      end = performance.now() + LONGEST_STEP_MS
    })
  }
}

function openToOwner(folder: string, { uid, mode }: Stats): void {
  const isClosed = (mode & 0o500) !== 0o500 && uid === process.getuid?.()
  if (isClosed) attempt(() => chmodSync(at(folder), mode | 0o700))
}
