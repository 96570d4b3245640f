// The doors through which the main process writes files, for tests that put this in the place of "node:fs/promises".
import type * as files from 'node:fs/promises'
import { WriteDoors } from './each-write-fails'

export const doors = new WriteDoors()

/** All others may write. What only removes needs no room. */
const NEEDS_NO_ROOM = /^(read|stat|lstat|access|realpath|opendir|glob|watch|rm|unlink|constants)/

type Run = (...args: any[]) => Promise<unknown>

export function watchFileWrites(original: typeof files): typeof files {
  const watched = Object.entries(original).map(([name, run]) => {
    if (typeof run !== 'function' || NEEDS_NO_ROOM.test(name)) return [name, run]
    if (name === 'open') return [name, watchOpen(original.open)]
    const writePart = name === 'writeFile' ? (file: files.FileHandle) => original.writeFile(file, 'ha') : undefined
    return [name, watch(name, run as Run, writePart)]
  })
  return Object.fromEntries(watched)
}

/** Of a text that has no room a part may arrive. */
function watch(name: string, run: Run, writePart: Run = async () => {}): Run {
  return async (...args) => {
    if (!doors.refuses(name)) return run(...args)
    await writePart(...args)
    throw Object.assign(new Error(`ENOSPC: no space left on device, ${name}`), { code: 'ENOSPC' })
  }
}

function watchOpen(open: typeof files.open): typeof files.open {
  const watchedOpen = watch('open', open as Run) as typeof files.open
  return async (path, flags = 'r', mode) => {
    if (flags === 'r' || typeof flags === 'number') return open(path, flags, mode)
    const file = await (flags === 'r+' ? open : watchedOpen)(path, flags, mode)
    const [write, sync] = [file.write.bind(file) as Run, file.datasync.bind(file)]
    /** What lies within this has its room already. */
    let room = (await file.stat()).size
    const writeMore = watch('write', write, (bytes, start, _, place) => write(bytes, start, 1, place))
    const syncMore = watch('datasync', sync)
    const watched = {
      writeFile: watch('writeFile', file.writeFile.bind(file), () => write('ha')),
      write: (bytes: Uint8Array, start: number, length: number, place: number) =>
        (place + length > room ? writeMore : write)(bytes, start, length, place),
      async datasync() {
        const { size } = await file.stat()
        await (size > room ? syncMore : sync)()
        room = size
      },
    }
    return Object.assign(file, watched)
  }
}
