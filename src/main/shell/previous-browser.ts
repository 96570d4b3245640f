// A program that was killed leaves its browser behind for a moment, and that still writes what people did last.
import { readFileSync, readlinkSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'

const ENDS_WITHIN_MS = 10_000

/** Until then no other browser can open the profile, and its databases are not at rest. */
export async function previousBrowserEnded(profile: string): Promise<void> {
  const deadline = performance.now() + ENDS_WITHIN_MS
  for (let browser = findBrowserOf(profile); browser; browser = findBrowserOf(profile)) {
    if (performance.now() > deadline) process.kill(browser, 'SIGKILL') // it hangs, and no start would succeed
    await setTimeout(20)
  }
}

/** The browser names itself in a link, which stays after a crash: by then another process may have the number. */
function findBrowserOf(profile: string): number | null {
  try {
    const pid = Number(readlinkSync(join(profile, 'SingletonLock')).split('-').at(-1))
    const isOurs = readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(`--user-data-dir=${profile}\0`)
    return isOurs ? pid : null
  } catch {
    return null // there is none
  }
}
