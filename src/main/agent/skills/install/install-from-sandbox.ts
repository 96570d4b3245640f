// Installs what a model has prepared in the room of its chat.
import { existsSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { SkillInstallResult } from '../../../../shared/skills/skills'
import { readOpenFileBounded } from '../../../documents/files/bounded-read'
import { withFileOfRoom } from '../../sandbox/read-from-room'
import { walkRoom } from '../../sandbox/walk-room'
import { isInside } from '../../sandbox/write-grants'
import { validateWritePath } from '../../sandbox/write-paths'
import { SKILL_FILE } from '../skill-file'
import type { SkillRoot } from '../skill-root'
import { installPackage, MAX_SKILL_SIZE_BYTES, type PackageFile } from './skill-package'

export interface SandboxInstallRequest {
  sandboxPath: string
  /** Where the room of the chat is or would be. */
  workingDirectory: string | null
  /** Where the skill came from, as the model tells it. */
  sourceInfo?: string
  /** Where people have to allow it: the text that they have read, or "" before. */
  allowed?: string
}

export function installSkillFromSandbox(
  root: SkillRoot,
  { sandboxPath, workingDirectory, sourceInfo, allowed }: SandboxInstallRequest,
): Promise<SkillInstallResult> {
  return installPackage(root, async () => {
    if (!workingDirectory || !existsSync(workingDirectory)) throw new Error('Sandbox not initialized for this session.')
    const place = await validateWritePath(resolve(workingDirectory, sandboxPath), workingDirectory)
    if (!place.valid) throw new Error(place.error)
    const folder = place.canonicalTarget
    const found = await stat(folder).catch(() => null)
    if (!found?.isDirectory()) throw new Error('Specified path is not a directory in the sandbox.')
    const files = await listFiles(folder)
    if (!files.some(({ path }) => path === SKILL_FILE)) throw new Error('No SKILL.md found in the specified directory.')
    return { files, source: { type: 'chat', repo: sourceInfo || undefined }, allowed }
  })
}

/** Regular files only: a link would lead out of the room, and a pipe would never end. Stops where it is too much anyway. */
async function listFiles(root: string): Promise<PackageFile[]> {
  const files: PackageFile[] = []
  let total = 0
  for await (const { path, stats } of walkRoom(root)) {
    if (!stats.isFile()) continue
    const { size, mode } = stats
    files.push({ path, size, isExecutable: (mode & 0o111) !== 0, read: () => read(root, path) })
    total += size
    if (total > MAX_SKILL_SIZE_BYTES) return files
  }
  return files
}

/** Commands may still run and change what was listed. */
function read(root: string, path: string): Promise<Uint8Array> {
  const mayRead = (place: string) => isInside(root, place)
  return withFileOfRoom(join(root, path), mayRead, async file => {
    const result = await readOpenFileBounded(file, MAX_SKILL_SIZE_BYTES)
    if (!result.success) throw new Error(`${path} has changed while it was installed`)
    return result.bytes
  })
}
