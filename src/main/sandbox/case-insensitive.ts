import { existsSync, statSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'

const known = new Map<string, boolean>()

/** Whether "a" and "A" name the same file in a folder. Nothing is written: the folder's own name tells, or one above it. */
export function isWorkDirCaseInsensitive(folder: string): boolean {
  const answer = known.get(folder) ?? judge(folder)
  known.set(folder, answer)
  return answer
}

function judge(folder: string): boolean {
  const usual = process.platform === 'win32' || process.platform === 'darwin'
  try {
    for (let path = folder; path !== dirname(path); path = dirname(path)) {
      const swapped = join(dirname(path), swapCase(basename(path)))
      if (swapped === path || !existsSync(path)) continue
      if (!existsSync(swapped)) return false
      const [one, other] = [statSync(path), statSync(swapped)]
      return one.dev === other.dev && one.ino === other.ino
    }
  } catch {} // what is usual here must do
  return usual
}

const swapCase = (name: string) =>
  name.replace(/[a-z]/gi, letter => (letter < 'a' ? letter.toLowerCase() : letter.toUpperCase()))
