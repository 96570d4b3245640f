// What a confined command sees of the disk, put into arguments of `bwrap`. Paths are taken as they are, whatever signs they
// hold, and none is left out.
import { readlinkSync, statSync } from 'node:fs'
import { dirname, sep } from 'node:path'

export interface DiskRules {
  /** Everything outside of these is there to read. */
  allowWrite: string[]
  /** Folders and files that are empty, but for what is allowed inside. */
  denyRead: string[]
  allowRead: string[]
  /** In closed folders, to what is open. */
  links?: string[]
  /** Stays as it is, although it lies where commands write. */
  denyWrite: string[]
}

/** All paths exist and are free of links. Of two rules the one for the nearer folder counts; for the same one, what it allows. */
export function buildMounts({ allowWrite, denyRead, allowRead, denyWrite, links = [] }: DiskRules): string[] {
  const rules = new Map<string, Access>()
  for (const path of denyRead) rules.set(path, 'closed')
  for (const path of allowRead) rules.set(path, 'readable')
  for (const path of allowWrite) rules.set(path, 'writable')
  const access = (path: string): Access => rules.get(path) ?? (path === '/' ? 'readable' : access(dirname(path)))
  const changing = [...rules].filter(([path, rule]) => path !== '/' && rule !== access(dirname(path)))
  const places = changing.map(([path]) => path).sort(byDepth)
  const kept = [...new Set(denyWrite)].filter(path => !places.includes(path) && access(path) === 'writable')
  const emptied = places.filter(path => access(path) === 'closed' && statSync(path).isDirectory())
  return [
    ...['--ro-bind', '/', '/'],
    // A place where something is mounted can't be moved away, but a folder around it could be, with another in its stead.
    // So these are such places as well, hidden below what comes on top.
    ...listFoldersAround([...places, ...kept], new Set(places), access).flatMap(path => ['--ro-bind', path, path]),
    ...places.flatMap(path => {
      if (access(path) === 'writable') return ['--bind', path, path]
      if (access(path) === 'readable') return ['--ro-bind-try', path, path] // it may have gone meanwhile
      return emptied.includes(path) ? ['--tmpfs', path] : ['--ro-bind', '/dev/null', path]
    }),
    ...links.flatMap(path => ['--symlink', readlinkSync(path), path]),
    // Else a command would write there with success, and what it wrote would be gone with it.
    ...emptied.flatMap(path => ['--remount-ro', path]),
    ...kept.sort(byDepth).flatMap(path => ['--ro-bind-try', path, path]),
  ]
}

type Access = 'closed' | 'readable' | 'writable'

function listFoldersAround(paths: string[], places: Set<string>, access: (path: string) => Access): string[] {
  const around = new Set<string>()
  for (const path of paths) {
    let folder = dirname(path)
    while (!places.has(folder) && !around.has(folder) && access(folder) === 'writable') {
      around.add(folder)
      folder = dirname(folder)
    }
  }
  return [...around].sort(byDepth)
}

const byDepth = (one: string, other: string) =>
  one.split(sep).length - other.split(sep).length || (one < other ? -1 : 1)
