// Changes a folder of skills so that a crash at any moment leaves each skill wholly as it was or wholly as it should be.
// Nobody sees these names of folders, as no skill's name begins with a dot:
//   .tmp-ID          something unfinished, or on its way out
//   .old-NAME-TIME   a skill whose successor takes its place just now
//   .kept-NAME-TIME  what people had written, before an installed skill took its name. It stays.
import { randomUUID } from 'node:crypto'
import { existsSync, lstatSync, renameSync } from 'node:fs'
import { mkdir, readdir, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { getLogger } from '../../logging/logger'

/** Tells an installed skill from one that people wrote. */
export const SOURCE_FILE = 'source.json'

const log = getLogger('skills:folders')

export class SkillRoot {
  constructor(
    readonly path: string,
    /** People put skills of their own here. */
    private readonly isOfPeople: boolean,
  ) {}

  /** Puts a skill in the place of the one with its name. `fill` writes all of it into a new folder and names it. */
  async install(fill: (folder: string) => Promise<string>): Promise<string> {
    const unfinished = this.newUnfinished()
    await mkdir(unfinished, { recursive: true, mode: 0o700 })
    try {
      const name = await fill(unfinished)
      await this.replace(name, unfinished)
      return name
    } finally {
      await remove(unfinished)
    }
  }

  private async replace(name: string, successor: string): Promise<void> {
    const place = join(this.path, name)
    const old = isThere(place) ? this.newOld(name) : null
    // In one go, so that nobody in this process finds the place empty.
    if (old) renameSync(place, old)
    try {
      renameSync(successor, place)
    } catch (error) {
      if (old) renameSync(old, place)
      throw error
    }
    // The new one stands, whatever becomes of the old one: the next start tries again.
    if (old) await this.retire(old).catch(error => log.warn(`Failed to put ${old} away:`, error))
  }

  /** Whatever lies there, people's own work too. */
  async delete(name: string): Promise<void> {
    await this.discard(join(this.path, name))
  }

  /** Ends what a crash has interrupted. Before anything else happens here. */
  async recover(): Promise<void> {
    const names = await readdir(this.path).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') log.error(`Failed to look for unfinished skills in ${this.path}:`, error)
      return []
    })
    for (const name of names) {
      await this.finish(name).catch(error => log.error(`Failed to finish the change of ${name}:`, error))
    }
  }

  private async finish(name: string): Promise<void> {
    const path = join(this.path, name)
    const [, skill] = /^\.old-(.+)-\d+$/.exec(name) ?? []
    if (name.startsWith('.tmp-')) await remove(path)
    else if (skill && isThere(join(this.path, skill))) await this.retire(path)
    else if (skill) renameSync(path, join(this.path, skill))
  }

  private async retire(old: string): Promise<void> {
    if (this.isOfPeople && !existsSync(join(old, SOURCE_FILE))) renameSync(old, toKept(old))
    else await this.discard(old)
  }

  /** Half removed, it must not pass for a skill. */
  private async discard(path: string): Promise<void> {
    const unfinished = this.newUnfinished()
    renameSync(path, unfinished)
    await remove(unfinished)
  }

  private newUnfinished(): string {
    return join(this.path, `.tmp-${randomUUID()}`)
  }

  private newOld(name: string): string {
    for (let time = Date.now(); ; time++) {
      const path = join(this.path, `.old-${name}-${time}`)
      if (!isThere(path) && !isThere(toKept(path))) return path
    }
  }
}

const toKept = (old: string) => join(dirname(old), basename(old).replace('.old-', '.kept-'))

/** Also a link that leads nowhere. */
const isThere = (path: string) => lstatSync(path, { throwIfNoEntry: false }) !== undefined

/** What can't be removed now is tried again at the next start. */
async function remove(path: string): Promise<void> {
  await rm(path, { recursive: true, force: true }).catch(error => log.warn(`Failed to remove ${path}:`, error))
}
