// All programs share the system's temporary folder. Commands write there, too, but not in what others keep in it: nobody then
// has to look through that for what a command has left behind, and nothing of it is taken for the work of one.
import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { getLogger } from '../../logging/logger'
import { attempt, lstat } from './byte-paths'
import { FolderListings } from './folder-listings'

/** To look through more folders takes longer than to close the one around them. */
const MOST_FOLDERS = 50
const MOST_REMEMBERED = 1000

const log = getLogger('sandbox')

export class TemporaryFolders {
  private readonly listings = new FolderListings([])
  /** What commands have made or filled, by where it lies on the disk. The next ones go on with it. */
  private ofCommands: Set<string> | undefined

  /** `memory` is a file. */
  constructor(private readonly memory: string) {}

  /**
   * What other programs keep at the top of these folders: repositories, and whatever is large. With what tells later whether
   * it is still the same. All paths are byte paths.
   */
  async findOthers(roots: readonly string[]): Promise<Map<string, string>> {
    const ofCommands = this.read()
    return new Map([...(await this.findLarge(roots))].filter(([, id]) => !ofCommands.has(id)))
  }

  /** After a command: what was not there before is its work. */
  async learn(roots: readonly string[], others: ReadonlyMap<string, string>): Promise<void> {
    const ofCommands = this.read()
    const made = [...(await this.findLarge(roots)).values()].filter(id => ![...others.values()].includes(id))
    if (made.every(id => ofCommands.has(id))) return
    for (const id of made) ofCommands.add(id)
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

  private async findLarge(roots: readonly string[]): Promise<Map<string, string>> {
    const large = new Map<string, string>()
    const folders = roots.flatMap(root => this.listings.listSubfolders(root))
    for (const path of folders.filter(path => !roots.includes(path))) {
      const listings = await this.listings.walk([path], new Set(), false, MOST_FOLDERS + 1)
      const isRepository = listings.some(({ hasGitEntry, isGitFolder }) => hasGitEntry || isGitFolder)
      const id = identify(path)
      if (id && (isRepository || listings.length > MOST_FOLDERS)) large.set(path, id)
    }
    return large
  }
}

/** Stays the same whatever is written inside, and is another one for a new folder of the same name. */
export function identify(path: string): string | undefined {
  const stats = lstat(path)
  return stats && `${stats.dev} ${stats.ino} ${stats.birthtimeMs}`
}
