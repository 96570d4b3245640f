import { createWriteStream } from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { findPlace, withOpenFile } from '../../documents/files/with-open-file'

/** Tells whether a file may be read that lies there, with all links followed. */
type Judge = (place: string) => boolean

/** Opens a file that was judged. A command may have put a link there since, but an open file stays what it is. */
export function withFileOfRoom<Result>(
  path: string,
  mayRead: Judge,
  use: (file: FileHandle) => Promise<Result>,
): Promise<Result> {
  return withOpenFile(path, async file => {
    if (!mayRead(await findPlace(file, path))) throw new Error('Access denied: path is outside the sandbox')
    return use(file)
  })
}

export function copyFromRoom(path: string, mayRead: Judge, target: string): Promise<void> {
  return withFileOfRoom(path, mayRead, file =>
    pipeline(file.createReadStream({ autoClose: false }), createWriteStream(target)),
  )
}
