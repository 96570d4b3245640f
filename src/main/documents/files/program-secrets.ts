// What no tool and no command of a model may reach: the program's own data, with keys, settings, chats and cookies.
import type { Stats } from 'node:fs'
import { type FileHandle, lstat, readdir, readlink, realpath, stat } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import { findPlace } from './with-open-file'

/** All of the user-data folder is secret, also what comes later, but for a model's own things and the log. */
const OPEN_FOLDERS = ['builtin-skills', 'command-output', 'logs', 'parlane-qa', 'parlane-sandbox', 'skills']

/** As many links as Linux follows. */
const MOST_LINKS = 40

export class ProgramSecrets {
  constructor(
    private readonly userData: string,
    /** Fails for further places, which are closed to one chat but not to another. */
    private readonly checkPlace: (place: string) => void | Promise<void> = () => {},
  ) {}

  /** Fails for a file that must not be read or written. A link may change after every look at it, but no open file. */
  readonly check = async (file: FileHandle, path: string): Promise<void> => {
    const place = await findPlace(file, path)
    if ((await this.isSecretPlace(place)) || (await this.hasSecretName(await file.stat()))) throw new AccessDenied()
  }

  /** The place that a path leads to through all links, whether there is something or not. */
  async resolve(path: string): Promise<string> {
    const place = await followLinks(resolve(path), MOST_LINKS)
    const stats = await stat(place).catch(() => null) // There may be nothing yet.
    if ((await this.isSecretPlace(place)) || (stats && (await this.hasSecretName(stats)))) {
      throw new AccessDenied()
    }
    return place
  }

  private async isSecretPlace(place: string): Promise<boolean> {
    await this.checkPlace(place)
    const path = relative(await realpath(this.userData), place)
    const [room = ''] = path.split(sep)
    return room !== '..' && !isAbsolute(path) && !OPEN_FOLDERS.includes(room)
  }

  /** A file may have several names in the file system, which only its number tells. */
  private async hasSecretName(file: Stats): Promise<boolean> {
    if (!file.isFile() || file.nlink < 2) return false
    const rooms = (await readdir(this.userData)).filter(name => !OPEN_FOLDERS.includes(name))
    const files = (await Promise.all(rooms.map(room => listFiles(join(this.userData, room))))).flat()
    const secrets = await Promise.all(files.map(path => lstat(path).catch(() => null))) // Some go meanwhile.
    return secrets.some(secret => secret?.ino === file.ino && secret.dev === file.dev)
  }
}

export class AccessDenied extends Error {
  override readonly name = 'AccessDenied'
  constructor(reason = 'this is part of Parlane’s own data or of another chat') {
    super(`Access denied: ${reason}`)
  }
}

/** All files below a folder, or the file itself. */
async function listFiles(path: string): Promise<string[]> {
  const entries = await readdir(path, { withFileTypes: true, recursive: true }).catch(() => null)
  return entries?.filter(entry => entry.isFile()).map(({ parentPath, name }) => join(parentPath, name)) ?? [path]
}

/** Like `realpath`, but also for what is not there yet, and for a link that leads to such a place. */
async function followLinks(path: string, linksLeft: number): Promise<string> {
  const known = await realpath(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code !== 'ENOENT' || dirname(path) === path) throw error
    return null
  })
  if (known !== null) return known
  const place = join(await followLinks(dirname(path), linksLeft), basename(path))
  const target = await readlink(place).catch(() => null) // Nothing, or no link.
  if (target === null) return place
  if (linksLeft === 0) throw new Error('Too many links')
  return followLinks(resolve(dirname(place), target), linksLeft - 1)
}
