import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'

/** The files of a profile in which one of the secrets stands as it is. */
export function findReadable(secrets: readonly string[], folder: string): string[] {
  return readdirSync(folder).flatMap(name => {
    const path = join(folder, name)
    const entry = statSync(path, { throwIfNoEntry: false }) // The browser cleans up meanwhile.
    if (entry?.isDirectory()) return findReadable(secrets, path)
    if (!entry?.isFile()) return []
    const content = readFileSync(path)
    const isReadable = secrets.some(
      secret => content.includes(secret) || content.includes(Buffer.from(secret, 'utf16le')),
    )
    return isReadable ? [path] : []
  })
}
