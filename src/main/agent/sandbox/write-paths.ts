// Where the file tools may write. They run unconfined, so each path is judged here as it leads at this moment.
import { lstat, realpath } from 'node:fs/promises'
import { basename, dirname, join, relative, resolve, sep } from 'node:path'
import type { Room } from './sandbox-folders'
import { createWritePathGrant, isInside, type WriteGrant } from './write-grants'

/** Write to `canonicalTarget`, and follow no link at its end. */
export type WriteValidation = { valid: true; canonicalTarget: string } | { valid: false; error: string }

/** Files that hold secrets, wherever they lie in a granted folder. */
export const PROTECTED_NAMES = ['.env', '.env.local', '.env.production']
/** What git runs, what tells it what to run, and "commondir", which leads it to settings elsewhere. */
const PROTECTED_GIT_METADATA = ['config', 'config.worktree', 'hooks', 'commondir']
/** Tells which attachments lie in a working folder. */
export const ATTACHMENT_SEED_MANIFEST_NAME = '.parlane-attachment-seeds.json'

/** For what the file tools write for a chat. */
export async function validateSessionWritePath(room: Room, target: string): Promise<WriteValidation> {
  const { workingDirectoryGrant, userWriteGrants, folders } = room
  const result = await validateWritePathAgainstGrants(target, [workingDirectoryGrant, ...userWriteGrants])
  if (!result.valid) return userWriteGrants.length ? result : { valid: false, error: 'Invalid path: outside sandbox' }
  const paths = [resolve(target), result.canonicalTarget]
  const isProtected =
    isProtectedUserWritePath(paths, userWriteGrants) ||
    isProtectedGitMetadataPath(paths, userWriteGrants) ||
    paths.some(pathContainsAttachmentSeedManifest) ||
    // The program's own data, when a folder around it was granted.
    (isInside(folders.userData, result.canonicalTarget) &&
      !isInside(workingDirectoryGrant.canonicalRoot, result.canonicalTarget))
  return isProtected ? { valid: false, error: 'Write access denied for protected file' } : result
}

/** For folders that belong to no chat. */
export function validateWritePath(target: string, root: string, extraRoots: readonly string[] = []) {
  return validateWritePathAgainstGrants(target, [root, ...extraRoots].map(createWritePathGrant))
}

export async function validateWritePathAgainstGrants(
  target: string,
  grants: readonly WriteGrant[],
): Promise<WriteValidation> {
  const path = resolve(target)
  for (const { root, canonicalRoot } of grants) {
    if (!isInside(root, path)) continue
    try {
      if ((await realpath(root)) !== canonicalRoot) continue // somebody put another folder in its place
      const canonicalTarget = await resolveTarget(path)
      if (isInside(canonicalRoot, canonicalTarget)) return { valid: true, canonicalTarget }
    } catch {} // a link on the way leads nowhere, and a write would make a file there
  }
  return { valid: false, error: 'Invalid path: outside sandbox or granted working directories' }
}

/** Follows every link of the part that exists. */
async function resolveTarget(path: string): Promise<string> {
  const exists = await lstat(path).then(
    () => true,
    (error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error
      return false
    },
  )
  return exists || path === dirname(path) ? realpath(path) : join(await resolveTarget(dirname(path)), basename(path))
}

function isProtectedUserWritePath(paths: readonly string[], grants: readonly WriteGrant[]): boolean {
  const names = PROTECTED_NAMES.map(toComparableName)
  return waysBelow(paths, grants).some(way => way.some(name => names.includes(toComparableName(name))))
}

/**
 * In every repository below a granted folder, and in those of its submodules. A file ".git" makes its folder part of a
 * repository elsewhere.
 */
function isProtectedGitMetadataPath(paths: readonly string[], grants: readonly WriteGrant[]): boolean {
  return waysBelow(paths, grants).some(way => {
    const names = way.map(toComparableName)
    const git = names.indexOf('.git')
    const below = names.slice(git + 1)
    return git >= 0 && (below.length === 0 || below.some(name => PROTECTED_GIT_METADATA.includes(name)))
  })
}

/** The names from each granted folder to each path that lies in it. */
function waysBelow(paths: readonly string[], grants: readonly WriteGrant[]): string[][] {
  const roots = grants.flatMap(({ root, canonicalRoot }) => [root, canonicalRoot])
  return roots.flatMap(root => paths.filter(path => isInside(root, path)).map(path => relative(root, path).split(sep)))
}

export const pathContainsAttachmentSeedManifest = (path: string) =>
  path.split(/[\\/]/).some(name => withoutWindowsEnd(name) === ATTACHMENT_SEED_MANIFEST_NAME)

const toComparableName = (name: string) => (process.platform === 'win32' ? withoutWindowsEnd(name) : name)

/** Windows ignores capitals, dots and spaces at the end, and takes what follows a colon for a part of the same file. */
const withoutWindowsEnd = (name: string) =>
  name
    .replace(/:.*$/s, '')
    .replace(/[. ]+$/, '')
    .toLowerCase()
