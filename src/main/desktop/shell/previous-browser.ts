// A program that was killed leaves its browser behind for a moment, and that still writes what people did last. The
// browser names itself and its computer in a link, which stays after a crash.
import { execFile } from 'node:child_process'
import { createHash, randomUUID } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, readlinkSync, rmSync } from 'node:fs'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { promisify } from 'node:util'
import { freeRoom, ROOM_TO_OPEN } from './database-copies'
import { askQuestion } from './system-dialog'

const ENDS_WITHIN_MS = 10_000
const DISK_ANSWERS_WITHIN_MS = 5000

/** Where the browser keeps all that is its own, and what the page stores. */
export const profileOf = (userData: string) => join(userData, 'web-view')

/** The last one lies in memory: a full disk often holds the others too. */
const TEMPORARY_FOLDERS = [tmpdir(), ...(process.platform === 'linux' ? ['/dev/shm'] : [])]

/** For the browser, which does not start without any room there. */
export function findTemporaryFolder(): string {
  return TEMPORARY_FOLDERS.find(folder => existsSync(folder) && freeRoom(folder) >= ROOM_TO_OPEN) ?? tmpdir()
}

/** For a while, in the place of the real one. */
export const nameEmptyProfile = (userData: string) => join(findTemporaryFolder(), startOfName(userData) + randomUUID())

/** Also those that a killed program has left. */
export function removeEmptyProfiles(userData: string): void {
  for (const profile of findEmptyProfiles(userData)) {
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
  }
}

export const findEmptyProfiles = (userData: string): string[] =>
  TEMPORARY_FOLDERS.filter(existsSync).flatMap(folder =>
    readdirSync(folder).flatMap(name => (name.startsWith(startOfName(userData)) ? join(folder, name) : [])),
  )

const startOfName = (userData: string) => `parlane-${createHash('sha256').update(userData).digest('hex').slice(0, 16)}-`

/** Until then no other browser can open the profile, and its databases are not at rest. */
export async function previousBrowserEnded(userData: string): Promise<void> {
  const profile = profileOf(userData)
  const deadline = performance.now() + ENDS_WITHIN_MS
  for (let browser = findBrowserOf(profile); browser; browser = findBrowserOf(profile)) {
    if (performance.now() > deadline) process.kill(browser, 'SIGKILL') // it hangs, and no start would succeed
    await setTimeout(20)
  }
  // With the name of another computer in its profile, a browser asks where nobody sees it, and waits.
  if (isNamedElsewhere(readLink(profile))) rmSync(linkOf(profile), { force: true })
}

/**
 * False when people leave the folder to another computer, which may be using it on a shared disk. On a disk of our own
 * the other name is an earlier one of this computer, as our lock keeps everybody else out.
 */
export async function mayUseFolder(userData: string): Promise<boolean> {
  const link = readLink(profileOf(userData))
  if (!isNamedElsewhere(link) || (await isOnOwnDisk(userData))) return true
  return askQuestion(
    `Parlane was last open on the computer "${link?.computer}", with the same data, and may still be. Close it there first: two at once would damage your chats.`,
    { yes: 'Open Anyway', no: 'Quit' },
  )
}

/** By now another process may have the number. */
function findBrowserOf(profile: string): number | null {
  const { pid } = readLink(profile) ?? {}
  try {
    const isOurs = readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(`--user-data-dir=${profile}\0`)
    return isOurs && pid ? pid : null
  } catch {
    return null // it has ended
  }
}

const linkOf = (profile: string) => join(profile, 'SingletonLock')

function readLink(profile: string): { computer: string; pid: number } | undefined {
  try {
    const [, computer = '', pid] = /^(.*)-(\d+)$/.exec(readlinkSync(linkOf(profile))) ?? []
    return { computer, pid: Number(pid) }
  } catch {
    return undefined // no browser was here, or it has ended well
  }
}

const isNamedElsewhere = (link: ReturnType<typeof readLink>) => link !== undefined && link.computer !== hostname()

/** The system knows which disks are its own: asked for these alone, it lists no other. */
async function isOnOwnDisk(folder: string): Promise<boolean> {
  try {
    const { stdout } = await promisify(execFile)('df', ['-l', folder], { timeout: DISK_ANSWERS_WITHIN_MS })
    return stdout.trim().includes('\n')
  } catch {
    return false
  }
}
