import { type FileHandle, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { withOpenFile } from './with-open-file'

const LIST_MAX_ENTRIES = 200

/**
 * One line for each entry: its kind, its size and its name, with tabs between them. The check fails for a folder that must
 * stay closed. A command may put a link in its place right after, but on Linux an open folder is read as it is.
 */
export async function listFolder(
  path: string,
  check: (folder: FileHandle, path: string) => Promise<void>,
): Promise<string> {
  if (process.platform !== 'linux') return list(path)
  return withOpenFile(path, async folder => {
    await check(folder, path)
    if (!(await folder.stat()).isDirectory()) throw new Error(`Not a folder: ${path}`)
    return list(`/proc/self/fd/${folder.fd}`)
  })
}

async function list(path: string): Promise<string> {
  const entries = await readdir(path, { withFileTypes: true })
  const lines = entries.slice(0, LIST_MAX_ENTRIES).map(async entry => {
    const kind = entry.isDirectory() ? 'dir' : entry.isFile() ? 'file' : 'other'
    const size = await stat(join(path, entry.name)).then(
      stats => stats.size,
      () => 0,
    )
    return `${kind}\t${size}\t${entry.name}`
  })
  const more = entries.length - lines.length
  return [...(await Promise.all(lines)), ...(more > 0 ? [`... ${more} more entries`] : [])].join('\n')
}
