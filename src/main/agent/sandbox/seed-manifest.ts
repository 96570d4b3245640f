// Remembers in a working folder which attachment lies where, so that nothing is copied twice.
import { closeSync, constants, fstatSync, lstatSync, openSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { ATTACHMENT_SEED_MANIFEST_NAME } from './write-paths'

/** From the path below the working folder to the key of the blob. */
type Seeds = ReadonlyMap<string, string>

/** A command may have put anything in its place, and everybody waits while it is read. */
const LARGEST = 1024 * 1024
const { O_RDONLY, O_WRONLY, O_CREAT, O_TRUNC, O_NOFOLLOW = 0, O_NONBLOCK = 0 } = constants

const ignoresCase = process.platform !== 'linux'

/** The same for all names of one file. */
export function attachmentSeedManifestKey(workDir: string, path: string): string {
  const key = relative(workDir, path).split(sep).map(withoutIgnoredEnd).join('/')
  return ignoresCase ? key.toLowerCase() : key
}

const withoutIgnoredEnd = (name: string) => (process.platform === 'win32' ? name.replace(/[. ]+$/, '') : name)

/** A damaged one counts as empty: what lies there is then compared with the attachments. */
export function readSeeds(workDir: string): Seeds {
  try {
    const file = openSync(join(workDir, ATTACHMENT_SEED_MANIFEST_NAME), O_RDONLY | O_NOFOLLOW | O_NONBLOCK)
    try {
      const found = fstatSync(file)
      const isSound = found.isFile() && found.size <= LARGEST
      return isSound ? parseAttachmentSeedManifest(readFileSync(file, 'utf8')) : new Map()
    } finally {
      closeSync(file)
    }
  } catch {
    return new Map()
  }
}

export function parseAttachmentSeedManifest(text: string): Seeds {
  const stored: unknown = JSON.parse(text)
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return new Map()
  const isSound = ([path, blobKey]: [string, unknown]) =>
    typeof blobKey === 'string' && blobKey !== '' && path.split(/[\\/]/).every(name => name !== '' && name !== '..')
  return new Map(Object.entries(stored).filter(isSound))
}

/** In one go, so that attachments that come at the same time lose nothing of each other. */
export function recordSeed(workDir: string, key: string, blobKey: string): void {
  const path = join(workDir, ATTACHMENT_SEED_MANIFEST_NAME)
  const text = `${JSON.stringify(Object.fromEntries([...readSeeds(workDir), [key, blobKey]]))}\n`
  if (lstatSync(path, { throwIfNoEntry: false })?.isFile() === false) rmSync(path, { recursive: true })
  const file = openSync(path, O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_NONBLOCK, 0o644)
  try {
    writeFileSync(file, text)
  } finally {
    closeSync(file)
  }
}
