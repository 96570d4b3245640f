import { readlink, realpath } from 'node:fs/promises'
import { replaceText } from '../files/replace-text'
import type { SandboxSession } from './sandbox-session'
import { validateSessionWritePath } from './write-paths'

/** Writes to a place that was judged. A command may have put a link on the way since, but an open file stays what it is. */
export function writeIntoRoom({ room }: SandboxSession, target: string, content: string | Uint8Array): Promise<void> {
  return replaceText(target, content, async ({ fd }, path) => {
    const place = await readlink(`/proc/self/fd/${fd}`).catch(() => realpath(path))
    const allowed = await validateSessionWritePath(room, place)
    if (!allowed.valid) throw new Error(allowed.error)
  })
}
