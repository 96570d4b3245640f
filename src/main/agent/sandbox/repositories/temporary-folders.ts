// All programs share the system's temporary folder. Commands write there, too, but not in what others keep in it: nobody then
// has to look through that for what a command has left behind, and nothing of it is taken for the work of one.
import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { getLogger } from '../../../logging/logger'
import { attempt, lstat } from '../byte-paths'
import type { FolderListings } from './folder-listings'

/** To look through more folders takes longer than to close the one around them. */
const MOST_FOLDERS = 50
const MOST_REMEMBERED = 1000

const log = getLogger('sandbox')

export class TemporaryFolders {
  /** What commands have made or filled, by where it lies on the disk. The next ones go on with it. */
  private ofCommands: Set<string> | undefined
  private readonly ofOthers = new Set<string>()

  /** `memory` is a file. */
  constructor(
    private readonly memory: string,
    private readonly listings: FolderListings,
  ) {}

  /**
   * What other programs keep at the top of these folders: repositories, and whatever is large. With what tells later whether
   * it is still the same; `since` as in `FolderListings`. All paths are byte paths. While commands run, what is new may be theirs.
   */
  async findOthers(roots: readonly string[], isRunning: boolean, since: number): Promise<Map<string, string>> {
    const found = await this.findNew(roots, since)
    if (!isRunning) for (const [, id] of found) this.ofOthers.add(id)
    return new Map([...found, ...this.list(roots, since).filter(([, id]) => this.ofOthers.has(id))])
  }

  /** After a command: what was not there before is its work. */
  async learn(roots: readonly string[], since: number): Promise<void> {
    const made = await this.findNew(roots, since)
    if (!made.length) return
    const ofCommands = this.read()
    for (const [, id] of made) ofCommands.add(id)
    try {
      writeFileSync(`${this.memory}.new`, JSON.stringify([...ofCommands].slice(-MOST_REMEMBERED)))
      renameSync(`${this.memory}.new`, this.memory)
    } catch (error) {
      log.warn('After the next start commands can’t go on in their temporary folders:', error)
    }
  }

  private read(): Set<string> {
    this.ofCommands ??= new Set(attempt(() => JSON.parse(readFileSync(this.memory, 'utf8')) as string[]))
    return this.ofCommands
  }

  /** Of which nobody knows yet whose they are. Small folders stay so. */
  private async findNew(roots: readonly string[], since: number): Promise<[path: string, id: string][]> {
    const ofCommands = this.read()
    const found: [string, string][] = []
    for (const [path, id] of this.list(roots, since)) {
      if (this.ofOthers.has(id) || ofCommands.has(id)) continue
      const listings = await this.listings.walk([path], new Set(), false, since, MOST_FOLDERS + 1)
      const isRepository = listings.some(({ hasGitEntry, isGitFolder }) => hasGitEntry || isGitFolder)
      if (isRepository || listings.length > MOST_FOLDERS) found.push([path, id])
    }
    return found
  }

  private list(roots: readonly string[], since: number): [path: string, id: string][] {
    const folders = roots
      .flatMap(root => this.listings.listSubfolders(root, since))
      .filter(path => !roots.includes(path))
    return folders.flatMap(path => {
      const id = identify(path)
      return id === undefined ? [] : [[path, id]]
    })
  }
}

/** Stays the same whatever is written inside, and is another one for a new folder of the same name. */
export function identify(path: string): string | undefined {
  const stats = lstat(path)
  return stats && `${stats.dev} ${stats.ino} ${stats.birthtimeMs}`
}
