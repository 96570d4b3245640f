import type { Stats } from 'node:fs'
import { lstat, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { chunk } from 'es-toolkit'

const AT_ONCE = 32

export interface RoomEntry {
  /** Below the folder where the walk began. */
  path: string
  /** Of a link, not of what it leads to. */
  stats: Stats
}

/** All that lies in a folder of a room, each folder before what is in it. It may be endless: whoever walks sets the limits. */
export async function* walkRoom(root: string): AsyncGenerator<RoomEntry> {
  const folders = ['']
  for (const folder of folders) {
    for (const names of chunk(await readdir(join(root, folder)), AT_ONCE)) {
      const paths = names.map(name => join(folder, name))
      const entries = await Promise.all(paths.map(async path => ({ path, stats: await lstat(join(root, path)) })))
      folders.push(...entries.filter(({ stats }) => stats.isDirectory()).map(({ path }) => path))
      yield* entries
    }
  }
}
