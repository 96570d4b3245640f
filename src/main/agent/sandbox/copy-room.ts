import { existsSync } from 'node:fs'
import { mkdir, readlink, rm, symlink, utimes, writeFile } from 'node:fs/promises'
import { join, relative } from 'node:path'
import { chunk, partition } from 'es-toolkit'
import { readOpenFileBounded } from '../../documents/files/bounded-read'
import { getLogger } from '../../logging/logger'
import { withFileOfRoom } from './read-from-room'
import { type RoomEntry, walkRoom } from './walk-room'
import { isInside } from './write-grants'

/** People wait for the copy of their chat. */
const MOST_ENTRIES = 3000
const MOST_BYTES = 100 * 1024 * 1024
const AT_ONCE = 32
/** A log may grow while it is copied. */
const MOST_GROWTH = 1024 * 1024
const log = getLogger('sandbox')

/** Gives the copy of a chat what its agent has made so far: all of it, or nothing where that would take long or fails. */
export async function copyRoom(room: string, copy: string): Promise<boolean> {
  if (!existsSync(room)) return true
  try {
    const entries = await listEntries(room)
    await mkdir(copy, { recursive: true, mode: 0o700 })
    const [folders, others] = partition(entries, ({ stats }) => stats.isDirectory())
    for (const { path } of folders) await mkdir(join(copy, path))
    for (const some of chunk(others, AT_ONCE)) await Promise.all(some.map(entry => copyEntry(room, copy, entry)))
    return true
  } catch (error) {
    log.warn('The working files of a chat were not copied:', error)
    await rm(copy, { recursive: true, force: true, maxRetries: 3 }) // some files may still be written
    return false
  }
}

async function listEntries(room: string): Promise<RoomEntry[]> {
  const entries: RoomEntry[] = []
  let bytes = 0
  for await (const entry of walkRoom(room)) {
    entries.push(entry)
    if (entry.stats.isFile()) bytes += entry.stats.size
    if (entries.length > MOST_ENTRIES || bytes > MOST_BYTES) throw new Error('They are too many or too large')
  }
  return entries
}

/** Pipes and sockets are left out: nobody stands at their other end. */
async function copyEntry(room: string, copy: string, { path, stats }: RoomEntry): Promise<void> {
  const [source, target] = [join(room, path), join(copy, path)]
  if (stats.isSymbolicLink()) {
    const end = await readlink(source)
    await symlink(isInside(room, end) ? join(copy, relative(room, end)) : end, target)
  }
  if (!stats.isFile()) return
  // Commands may still run there, and put a link or an endless file in its place.
  const isOwn = (place: string) => isInside(room, place)
  const read = await withFileOfRoom(source, isOwn, file => readOpenFileBounded(file, stats.size + MOST_GROWTH))
  if (!read.success) throw new Error(`${path} has changed while it was copied`)
  await writeFile(target, read.bytes, { flag: 'wx', mode: stats.mode & 0o777 })
  await utimes(target, stats.atime, stats.mtime) // build tools compare them
}
