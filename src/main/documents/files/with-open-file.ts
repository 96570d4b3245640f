import { constants } from 'node:fs'
import { type FileHandle, open, readlink, realpath } from 'node:fs/promises'

export const NOT_A_FILE = 'Path is not a file'

/** Keeps a file open for reading while it is used. What lies there may also be a folder or a device. */
export async function withOpenFile<Result>(path: string, use: (file: FileHandle) => Promise<Result>): Promise<Result> {
  // A pipe would otherwise wait for somebody who writes into it.
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0))
  try {
    return await use(file)
  } finally {
    await file.close()
  }
}

/** Where an open file really lies. Its path may lead elsewhere after every look at it. */
export async function findPlace(file: FileHandle, path: string): Promise<string> {
  const place = await readlink(`/proc/self/fd/${file.fd}`).catch(() => realpath(path))
  return place.replace(/ \(deleted\)$/, '') // so Linux marks a file that another one has replaced
}
