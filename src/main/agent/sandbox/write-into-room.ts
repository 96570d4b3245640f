import { replaceText } from '../../documents/files/replace-text'
import { findPlace } from '../../documents/files/with-open-file'
import type { SandboxSession } from './sandbox-session'
import { validateSessionWritePath } from './write-paths'

/** Writes to a place that was judged. A command may have put a link on the way since, but an open file stays what it is. */
export function writeIntoRoom({ room }: SandboxSession, target: string, content: string | Uint8Array): Promise<void> {
  return replaceText(target, content, async (file, path) => {
    const allowed = await validateSessionWritePath(room, await findPlace(file, path))
    if (!allowed.valid) throw new Error(allowed.error)
  })
}
