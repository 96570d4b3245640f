// Files that a model hands over outlive its working folder: each chat keeps its own, until it is deleted.
import { createHash } from 'node:crypto'
import { constants, existsSync, mkdirSync, readdirSync, statSync } from 'node:fs'
import { cp, rm } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, resolve } from 'node:path'
import type { CopyArtifactsRequest, PersistArtifactRequest } from '../../../../shared/sandbox/requests'
import { copyRoom } from '../copy-room'
import { copyFromRoom } from '../read-from-room'
import type { Sandbox } from '../sandbox'
import { getExtraWriteRoots, isInside, normalizeWindowsShellPath, safeRealpathSync } from '../write-grants'
import { isPage, keepFilesOfPage } from './files-of-page'

type PersistReply = { success: true; artifactPath: string } | { success: false; error: string }

/** A file of the chat's room, or one that a command wrote into the system's temporary folder. */
export async function persistSandboxArtifact(
  sandbox: Sandbox,
  { sandboxPath, sessionId }: PersistArtifactRequest,
): Promise<PersistReply> {
  const { temporary, artifacts, userData } = sandbox.folders
  const folder = sandbox.resolveSandboxWorkingDir(sessionId)
  if (!folder) return refuse('Invalid session ID')
  const given = normalizeWindowsShellPath(sandboxPath)
  const path = isAbsolute(given) ? given : resolve(folder, given)
  if (!isAbsolute(given) && !isInside(folder, path))
    return refuse('Access denied: relative artifact path escapes the sandbox')

  const source = safeRealpathSync(path)
  const [room, kept] = [folder, join(artifacts, sessionId)].map(safeRealpathSync)
  const isOwn = (place: string) => isInside(room ?? folder, place) || isInside(kept ?? artifacts, place)
  const isOfSystem = (place: string) =>
    getExtraWriteRoots().some(root => isInside(root, place)) &&
    ![temporary, userData, safeRealpathSync(artifacts)].some(root => isInside(root, place))
  const mayKeep = (place: string) => isOwn(place) || isOfSystem(place)
  if (!mayKeep(source)) return refuse('Access denied: path is outside the sandbox')
  const found = statSync(source, { throwIfNoEntry: false })
  if (!found) return refuse(`File not found: ${path}`)
  if (!found.isFile()) return refuse(`Not a file: ${path}`)

  if (kept && isInside(kept, source)) {
    await refreshPersistedArtifact(source, room ?? folder)
    return { success: true, artifactPath: source }
  }
  const target = join(artifacts, sessionId, artifactSourceKey(source), basename(source))
  mkdirSync(dirname(target), { recursive: true })
  await copyFromRoom(source, mayKeep, target)
  if (isPage(source)) await keepFilesOfPage(source, target, isOwn)
  return { success: true, artifactPath: safeRealpathSync(target) }
}

const refuse = (error: string) => ({ success: false, error }) as const

/** One source always has the same place, so that a newer copy takes the place of the older one. */
const artifactSourceKey = (source: string) => createHash('sha1').update(source).digest('hex').slice(0, 12)

/** The model may have worked on its own copy since. */
async function refreshPersistedArtifact(artifact: string, room: string): Promise<void> {
  const copy = safeRealpathSync(join(room, basename(artifact)))
  const isCopy = isInside(room, copy) && artifactSourceKey(copy) === basename(dirname(artifact))
  if (!isCopy || !statSync(copy, { throwIfNoEntry: false })?.isFile()) return
  const isOwn = (place: string) => isInside(room, place)
  await copyFromRoom(copy, isOwn, artifact)
  if (isPage(copy)) await keepFilesOfPage(copy, artifact, isOwn)
}

export function hasSessionArtifacts(sandbox: Sandbox, sessionId: string): boolean {
  if (!sandbox.resolveSandboxWorkingDir(sessionId)) return false
  const folder = join(sandbox.folders.artifacts, sessionId)
  return existsSync(folder) && readdirSync(folder).length > 0
}

/** A copied chat keeps what was handed over, whatever becomes of the other one, and goes on with the same working files. */
export async function copySessionArtifacts(sandbox: Sandbox, { sessionId, copyId }: CopyArtifactsRequest) {
  const [room, roomOfCopy] = [sessionId, copyId].map(id => sandbox.resolveSandboxWorkingDir(id))
  if (!room || !roomOfCopy) return refuse('Invalid session ID')
  const [folder, copy] = [sessionId, copyId].map(id => join(sandbox.folders.artifacts, id))
  if (folder && copy && existsSync(folder))
    await cp(folder, copy, { recursive: true, mode: constants.COPYFILE_FICLONE }) // many disks keep both in one place
  return { success: true, hasWorkingFiles: await copyRoom(room, roomOfCopy) } as const
}

/** Of a deleted chat. Its room goes with them, which holds copies of the files that people have attached. */
export async function removeSessionArtifacts(sandbox: Sandbox, sessionId: string) {
  const room = sandbox.resolveSandboxWorkingDir(sessionId)
  if (!room) return refuse('Invalid session ID')
  for (const folder of [join(sandbox.folders.artifacts, sessionId), room])
    await rm(folder, { recursive: true, force: true, maxRetries: 3 }) // a command that was just ended may still write
  return { success: true } as const
}
