import { rmSync } from 'node:fs'
import { mkdir, readdir, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { replaceFile } from './replace-file'

/** The text of the file, whole or piece by piece, asked for when its turn has come; null removes the file. */
export type FileContent = (() => string | AsyncIterable<string>) | null

interface Change {
  content: FileContent
  started: boolean
  done: Promise<void>
}

/**
 * Replaces whole files so that a crash leaves the old or the new text, never a part.
 * Each file has one write at a time; of those that wait only the latest is done, and it answers for all of them.
 */
export class FileWriter {
  private readonly latest = new Map<string, Change>()

  /** Resolves when this text or a later one is on disk. */
  write(path: string, content: FileContent): Promise<void> {
    const previous = this.latest.get(path)
    if (previous && !previous.started) {
      previous.content = content
      return previous.done
    }
    const change: Change = { content, started: false, done: Promise.resolve() }
    const turn = previous ? previous.done.catch(() => {}) : Promise.resolve()
    change.done = turn
      .then(() => {
        change.started = true
        return changeFile(path, change.content)
      })
      .finally(() => {
        if (this.latest.get(path) === change) this.latest.delete(path)
      })
    this.latest.set(path, change)
    return change.done
  }

  /** Resolves when nothing is being written to the file, or to any file. */
  async settled(path?: string): Promise<void> {
    const changes = path === undefined ? [...this.latest.values()] : [this.latest.get(path)]
    await Promise.allSettled(changes.map(change => change?.done))
  }

  /** Removes what a crash left of earlier writes in the folder. */
  async removeUnfinished(folder: string): Promise<void> {
    for (const name of await readdir(folder).catch(() => [])) {
      const path = join(folder, name.slice(1, -UNFINISHED_SUFFIX.length))
      // At once, so that no write of the file can begin in between.
      if (isUnfinishedFile(name) && !this.latest.has(path)) rmSync(join(folder, name), { force: true })
    }
  }
}

const UNFINISHED_SUFFIX = '.writing'

/** Where the new text of a file is written before it takes the old one's place. */
export function unfinishedPath(path: string): string {
  return join(dirname(path), `.${basename(path)}${UNFINISHED_SUFFIX}`)
}

/** Tells what a crash left of a write. */
export function isUnfinishedFile(name: string): boolean {
  return name.startsWith('.') && name.endsWith(UNFINISHED_SUFFIX)
}

async function changeFile(path: string, content: FileContent): Promise<void> {
  if (!content) return rm(path, { force: true })
  await mkdir(dirname(path), { recursive: true, mode: 0o700 })
  const unfinished = { path: unfinishedPath(path), flags: 'w', mode: 0o600 } as const
  await replaceFile(path, unfinished, file => writeFile(file, content()))
}
