// The folders of the sandbox outside the chats' own projects.
import { chmodSync, lstatSync, mkdirSync } from 'node:fs'
import { readdir, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { getCommandOutputCaptureRoot } from '../../commands/output/capture'
import { getParlaneQaPaths } from '../../environment/qa-run-mode'
import { getLogger } from '../../logging/logger'
import { safeRealpathSync, type WriteGrant } from './write-grants'

const STALE_DIR_MAX_AGE_MS = 7 * 24 * 60 * 60 * 1000
const log = getLogger('sandbox')

export interface SandboxFolders {
  /** With the settings, keys and chats: no command reads it. */
  userData: string
  /** Holds a working folder for each chat. */
  temporary: string
  /** Files that a chat keeps. */
  artifacts: string
  /** Long outputs of commands. */
  captures: string
}

/** Where the commands and file tools of one chat may write. */
export interface Room {
  workingDirectoryGrant: WriteGrant
  /** Further folders for writing, which people chose. */
  userWriteGrants: readonly WriteGrant[]
  folders: Pick<SandboxFolders, 'userData' | 'temporary'>
}

export function getSandboxFolders(userData: string): SandboxFolders {
  const qa = getParlaneQaPaths()
  return {
    userData: safeRealpathSync(userData),
    temporary: safeRealpathSync(qa?.sandboxTmpRoot ?? makeTemporaryRoot()),
    artifacts: qa?.sandboxArtifactsRoot ?? join(userData, 'parlane-sandbox', 'artifacts'),
    captures: getCommandOutputCaptureRoot(userData),
  }
}

/** Where the working folder of a chat is or would be; null when its id can't name one. */
export function findWorkingFolder({ temporary }: SandboxFolders, sessionId: string): string | null {
  const isName = sessionId && !/[\\/\0]/.test(sessionId) && sessionId !== '.' && sessionId !== '..'
  return isName ? join(temporary, sessionId) : null
}

/** All users of a machine share the folder above, and whoever owns ours could read and change what lies in it. */
function makeTemporaryRoot(): string {
  const user = process.getuid?.()
  const names = ['parlane-sandbox', ...(user === undefined ? [] : [`parlane-sandbox-${user}`])]
  for (const path of names.map(name => join(tmpdir(), name))) {
    if (!lstatSync(path, { throwIfNoEntry: false })) mkdirSync(path, { mode: 0o700 })
    const found = lstatSync(path) // also after we made it: somebody may have been quicker
    if (!found.isDirectory() || (user !== undefined && found.uid !== user)) continue
    if (found.mode & 0o077) chmodSync(path, 0o700)
    return path
  }
  throw new Error(`Somebody else has taken the sandbox's folders in ${tmpdir()}`)
}

/** Removes the working folders that no chat has used for a week. */
export async function cleanupStaleSandboxDirs(temporary: string, isInUse: (name: string) => boolean): Promise<void> {
  try {
    for (const name of await readdir(temporary)) {
      const path = join(temporary, name)
      const found = await stat(path).catch(() => null) // a link that leads nowhere
      if (!found?.isDirectory() || Date.now() - found.mtimeMs <= STALE_DIR_MAX_AGE_MS || isInUse(name)) continue
      await rm(path, { recursive: true }).then(
        () => log.info(`Cleaned up stale sandbox dir: ${name}`),
        error => log.warn(`Failed to clean up stale sandbox dir ${name}:`, error),
      )
    }
  } catch (error) {
    log.error('Failed to clean up stale sandbox dirs:', error)
  }
}
