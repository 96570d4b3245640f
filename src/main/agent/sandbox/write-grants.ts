// Folders in which commands and file tools may write: people chose them, or the program made them.
import { realpathSync, statSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, isAbsolute, normalize, relative, resolve } from 'node:path'
import { normalizeWindowsAbsolutePath } from '../../../shared/windows-path'
import { getLogger } from '../../logging/logger'

const log = getLogger('sandbox')

export interface WriteGrant {
  root: string
  /** With all links followed, as it was when the folder was granted. */
  canonicalRoot: string
}

const SYSTEM_FOLDERS = [
  ...['/etc', '/usr', '/bin', '/sbin', '/var', '/System', '/Library', '/private', '/boot', '/dev', '/proc', '/opt'],
  '/root',
]
const WINDOWS_FOLDERS = ['SystemRoot', 'ProgramFiles', 'ProgramFiles(x86)', 'ProgramData']
/** Below a system folder, yet where some systems keep what belongs to people. */
const HOMES = '/var/home'

/** Those of the wanted folders that may be granted; the log tells of the others. */
export function getSafeUserWriteGrants(paths: readonly string[]): WriteGrant[] {
  const grants: WriteGrant[] = []
  for (const path of paths) {
    const folder = normalizeWindowsShellPath(path)
    const grant = isAbsolute(folder) ? createExistingDirectoryGrant(folder) : null
    const isUnsafe = !isAbsolute(folder) || (grant && [grant.root, grant.canonicalRoot].some(isUnsafeResolvedPath))
    if (isUnsafe || !grant) {
      const why = isUnsafe ? 'unsafe' : 'unavailable'
      log.warn(`Refusing to grant sandbox write access to ${why} directory: ${path}`)
    } else if (!grants.some(({ root }) => root === grant.root)) {
      grants.push(grant)
    }
  }
  return grants
}

export function createExistingDirectoryGrant(path: string): WriteGrant | null {
  const root = resolve(path)
  try {
    return statSync(root).isDirectory() ? { root, canonicalRoot: realpathSync(root) } : null
  } catch {
    return null
  }
}

export function createWritePathGrant(path: string): WriteGrant {
  const root = resolve(path)
  return { root, canonicalRoot: safeRealpathSync(root) }
}

/** Whether a folder belongs to the system, or holds all that a person has. */
export function isUnsafeResolvedPath(path: string): boolean {
  if (!path || path === dirname(path)) return true
  if ([homedir(), safeRealpathSync(homedir())].some(home => isInside(path, home))) return true
  if (process.platform === 'win32') {
    const folders = WINDOWS_FOLDERS.map(name => process.env[name]).filter(folder => folder !== undefined)
    if (folders.some(folder => folder && isInside(resolve(folder), path))) return true
  }
  if (path !== HOMES && isInside(HOMES, path)) return false
  return SYSTEM_FOLDERS.some(folder => isInside(folder, path))
}

/** The system's temporary folders, in which every command may write, by all their names. */
export function getExtraWriteRoots(): string[] {
  if (process.platform === 'win32') return []
  return ['/tmp', tmpdir()].flatMap(folder => [folder, safeRealpathSync(folder)])
}

/** A name that begins with two dots counts as outside. */
export function isInside(root: string, path: string): boolean {
  const way = relative(root, path)
  return !way.startsWith('..') && !isAbsolute(way)
}

export function safeRealpathSync(path: string): string {
  try {
    return realpathSync(path)
  } catch {
    return normalize(path)
  }
}

/** Shells on Windows name folders in several ways, and models do too. */
export function normalizeWindowsShellPath(path: string): string {
  return (process.platform === 'win32' && normalizeWindowsAbsolutePath(path)) || path
}
