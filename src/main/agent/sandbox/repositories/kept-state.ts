// What lies at a path, so that it can be put back later. Commands may have left anything there, links included, and others
// may still be running: each change is made in a folder that is held open, and only in the one that was meant.
import {
  chmodSync,
  closeSync,
  constants,
  fchmodSync,
  fstatSync,
  mkdirSync,
  openSync,
  readdirSync,
  renameSync,
  rmSync,
  symlinkSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { at, lstat, readBytes, readLink } from '../byte-paths'

export type KeptState =
  | { link: string }
  /** `names` where the file has several: git writes into some of those in its folder. */
  | { bytes: string; mode: number; names?: number }
  | { entries: Record<string, KeptState> }
  /** Can't be read or is too large: only whether it is still the same can be told. */
  | { unread: string }

/** Undefined where nothing is. Of a folder only the entries that `counts` wants. */
export function readState(path: string, counts: (name: string) => boolean = () => true): KeptState | undefined {
  const stats = lstat(path)
  if (!stats) return undefined
  try {
    if (stats.isSymbolicLink()) return { link: readLink(path) }
    if (stats.isFile()) {
      const names = stats.nlink > 1 && { names: stats.nlink }
      return { bytes: readBytes(path), mode: stats.mode & 0o777, ...names }
    }
    if (stats.isDirectory()) {
      const names = readdirSync(at(path), 'latin1').filter(counts).sort()
      const entries = names.flatMap(name => {
        const state = readState(join(path, name))
        return state ? [[name, state] as const] : []
      })
      return { entries: Object.fromEntries(entries) }
    }
  } catch {} // such as a program that may be run, but not read
  return { unread: `${stats.ino} ${stats.size} ${stats.ctimeMs}` }
}

/**
 * Nobody's work is lost: it stays beside its old place, where git doesn't look. But for a link, which holds none: git would
 * write through it again, as a branch may have that name. Gives its new name.
 */
export function setAside(path: string): string | undefined {
  let name: string | undefined
  inFolder(dirname(path), folder => {
    const from = join(folder, basename(path))
    if (lstat(from)?.isSymbolicLink()) {
      unlinkSync(at(from))
      return
    }
    let to = `${from}.disabled`
    for (let number = 2; lstat(to); number++) to = `${from}.disabled${number}`
    if (!lstat(from)) return
    renameSync(at(from), at(to))
    name = basename(to)
  })
  return name
}

export const takeAway = (path: string) =>
  inFolder(dirname(path), folder => unlinkSync(at(join(folder, basename(path)))))

export const isSetAside = (name: string) => /\.disabled\d*$/.test(name)

/** Sets aside what lies there now. On a full disk that makes room instead: a command may have filled it. */
export function putBack(path: string, state: KeptState): void {
  mkdirSync(at(dirname(path)), { recursive: true })
  const aside = setAside(path)
  inFolder(dirname(path), folder => {
    const place = join(folder, basename(path))
    try {
      write(place, state)
    } catch (error) {
      if (!aside) throw error
      for (const left of [place, join(folder, aside)]) rmSync(at(left), { recursive: true, force: true })
      write(place, state)
    }
  })
}

/** What git reads there, however many names the files have. */
export const getContent = (state: KeptState | undefined): string | undefined =>
  JSON.stringify(state, (key, value) => (key === 'names' && typeof value === 'number' ? undefined : value))

export const isShared = (state: KeptState): boolean => getContent(state) !== JSON.stringify(state)

/** Who writes into a file by its other names changes this one no more. */
export function separate(path: string, state: KeptState): void {
  if ('entries' in state) for (const [name, entry] of Object.entries(state.entries)) separate(join(path, name), entry)
  if (!('names' in state)) return
  inFolder(dirname(path), folder => {
    const place = join(folder, basename(path))
    rmSync(at(`${place}.new`), { recursive: true, force: true })
    write(`${place}.new`, state)
    renameSync(at(`${place}.new`), at(place))
  })
}

function write(path: string, state: KeptState): void {
  if ('link' in state) symlinkSync(at(state.link), at(path))
  if ('bytes' in state) {
    writeFileSync(at(path), state.bytes, { encoding: 'latin1', flag: 'wx', mode: state.mode })
    chmodSync(at(path), state.mode)
  }
  if ('entries' in state) {
    mkdirSync(at(path))
    for (const [name, entry] of Object.entries(state.entries)) write(join(path, name), entry)
  }
}

/** Does nothing when a link or another folder has taken the place of this one. */
function inFolder(folder: string, change: (folder: string) => void): void {
  const held = openSync(at(folder), constants.O_RDONLY | constants.O_DIRECTORY | constants.O_NOFOLLOW)
  try {
    // Nobody can rename anything in a folder that is read-only, which a command may want.
    const { mode } = fstatSync(held)
    if ((mode & 0o300) !== 0o300) fchmodSync(held, mode | 0o700)
    const place = process.platform === 'linux' ? `/proc/self/fd/${held}` : folder
    if (place === folder || readLink(place) === folder) change(place)
  } finally {
    closeSync(held)
  }
}
