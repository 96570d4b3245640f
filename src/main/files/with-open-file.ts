import { constants } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'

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
