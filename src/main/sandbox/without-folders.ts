import { existsSync } from 'node:fs'
import { checkAvailability } from './confine'
import type { SandboxFolders } from './sandbox-folders'

/**
 * Makes a command that finds these folders empty, whichever way leads there. A program that walks through folders goes by
 * their names, and a model's command could put links in their place meanwhile. Where nothing can be confined no such
 * command runs, and this one stays as it is.
 */
export async function withoutFolders(
  command: readonly string[],
  folders: readonly string[],
  own: SandboxFolders,
): Promise<string[]> {
  if (process.platform !== 'linux' || !(await checkAvailability(own)).available) return [...command]
  const hidden = folders.filter(folder => existsSync(folder)).flatMap(folder => ['--tmpfs', folder])
  return ['bwrap', '--dev-bind', '/', '/', ...hidden, '--die-with-parent', '--', ...command]
}
