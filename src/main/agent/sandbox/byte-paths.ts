// A command may give its files names that are no text, and Node finds no such file by a string. Here each character of a path
// stands for one byte. Nothing fails where nothing is, or where nobody may look.
import {
  closeSync,
  constants,
  fstatSync,
  lstatSync,
  openSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  type Stats,
  statSync,
} from 'node:fs'

export const toBytePath = (path: string) => Buffer.from(path).toString('latin1')
/** Holds replacement characters where the name is no text. */
export const fromBytePath = (path: string) => Buffer.from(path, 'latin1').toString()
/** Others can't be handed over. */
export const isText = (path: string) => toBytePath(fromBytePath(path)) === path
/** For the functions of Node. */
export const at = (path: string) => Buffer.from(path, 'latin1')

export const lstat = (path: string) => attempt(() => lstatSync(at(path), { throwIfNoEntry: false }))
export const stat = (path: string) => attempt(() => statSync(at(path), { throwIfNoEntry: false }))
export const readLink = (path: string) => readlinkSync(at(path), 'latin1')
/** With all links followed; the path itself where they lead nowhere. */
export const follow = (path: string) => attempt(() => realpathSync.native(at(path), 'latin1')) ?? path

/** One character for each byte, too. */
export function readBytes(path: string): string {
  const stats = lstat(path)
  const known = texts.get(path)
  if (stats && known?.state === describe(stats)) return known.bytes
  const { content, stats: opened } = readPlainFile(path, LARGEST_FILE)
  const bytes = content.toString('latin1')
  if (texts.size > MOST_TEXTS) texts.clear()
  if (bytes.length < LONGEST_TEXT && isSettled(opened)) texts.set(path, { state: describe(opened), bytes })
  return bytes
}

/** Fails at all else: a pipe would never end, and a link may have come since somebody looked. */
export function readPlainFile(path: string, largest: number): { content: Buffer; stats: Stats } {
  const file = openSync(at(path), constants.O_RDONLY | constants.O_NOFOLLOW | constants.O_NONBLOCK)
  try {
    const stats = fstatSync(file)
    if (!stats.isFile() || stats.size > largest) throw new Error('No file of a usual size')
    return { content: readFileSync(file), stats }
  } finally {
    closeSync(file)
  }
}

/**
 * Small files that were read before, as each command has the same ones read again. What is read while a command runs has to
 * be forgotten: who has such a file in memory goes on writing there, and its time doesn't tell.
 */
const texts = new Map<string, { state: string; bytes: string }>()
export const forgetTexts = () => texts.clear()
const MOST_TEXTS = 20_000
const LONGEST_TEXT = 10_000
const LARGEST_FILE = 4 * 1024 * 1024

/** The same for as long as nobody has changed what lies there: no program can choose the time of a change. */
export const describe = ({ dev, ino, size, ctimeMs }: Stats) => `${dev} ${ino} ${size} ${ctimeMs}`

/** Two changes within one tick of the clock have the same time. Some disks know only whole seconds. */
export const isSettled = ({ ctimeMs }: Stats) => Date.now() - ctimeMs > (ctimeMs % 1000 ? 50 : 3000)

export function attempt<Result>(look: () => Result): Result | undefined {
  try {
    return look()
  } catch {
    return undefined
  }
}
