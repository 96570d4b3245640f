import { statSync } from 'node:fs'
import { checkAvailability } from './confine'
import type { SandboxFolders } from './sandbox-folders'

/**
 * Makes a command that finds these folders and files empty, whichever way leads there. A program that walks through
 * folders goes by their names, and a model's command could put links in their place meanwhile. Where nothing can be
 * confined no such command runs, and this one stays as it is.
 */
export async function withoutPlaces(
  command: readonly string[],
  places: readonly string[],
  own: SandboxFolders,
): Promise<string[]> {
  if (process.platform !== 'linux' || !(await checkAvailability(own)).available) return [...command]
  const hidden = places.flatMap(place => {
    const found = statSync(place, { throwIfNoEntry: false })
    if (!found) return []
    return found.isDirectory() ? ['--tmpfs', place] : ['--ro-bind', '/dev/null', place]
  })
  return ['bwrap', '--dev-bind', '/', '/', ...hidden, '--die-with-parent', '--', ...command]
}
