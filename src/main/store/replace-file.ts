import { type FileHandle, open, rename, rm } from 'node:fs/promises'

type Write = (file: FileHandle) => Promise<void>

export interface UnfinishedFile {
  path: string
  /** "wx" where the folder is not the program's own, and somebody may have put something there. */
  flags: 'w' | 'wx'
  mode?: number
}

/** Writes a file beside the old one, which it then replaces in one step: a crash leaves the one or the other, never a part. */
export async function replaceFile(path: string, unfinished: UnfinishedFile, write: Write): Promise<void> {
  try {
    await writeToDisk(unfinished, write)
    await rename(unfinished.path, path)
  } catch (error) {
    await rm(unfinished.path, { force: true }).catch(() => {}) // the write's own failure is the one to tell
    throw error
  }
}

/** Resolves when what was written would survive a power failure. */
export async function writeToDisk(
  { path, flags, mode }: { path: string; flags: string; mode?: number },
  write: Write,
): Promise<void> {
  const file = await open(path, flags, mode)
  try {
    await write(file)
    await file.datasync()
  } finally {
    await file.close()
  }
}
