// Reads what the folders that people work in tell the agent. Nobody has looked at these files, so a link could lead out.
import { lstat, realpath } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import { uniqBy } from 'es-toolkit'
import { cutText } from '../../../shared/cut-text'
import {
  type InstructionFile,
  WORKSPACE_INSTRUCTIONS_MAX_DIRECTORIES,
  type WorkspaceInstructions,
} from '../../../shared/files/workspace-instructions'
import { withOpenFile } from '../../documents/files/with-open-file'
import { createExistingDirectoryGrant, isInside, isUnsafeResolvedPath, type WriteGrant } from '../sandbox/write-grants'

/** For all files together. */
export const WORKSPACE_INSTRUCTIONS_MAX_CHARS = 80_000
const WORKSPACE_INSTRUCTION_FILENAMES = ['AGENTS.md', 'agents.md']
/** In UTF-8 a character takes no more. */
const BYTES_PER_CHARACTER = 4

/** Never rejects: what can't be read is missing. */
export async function loadWorkspaceInstructions(paths: readonly string[]): Promise<WorkspaceInstructions> {
  const wanted = uniqBy(paths.map(path => path.trim()).filter(Boolean), pathKey)
  const looked = wanted.slice(0, WORKSPACE_INSTRUCTIONS_MAX_DIRECTORIES)
  const directories: string[] = []
  const files: InstructionFile[] = []
  let budget = WORKSPACE_INSTRUCTIONS_MAX_CHARS
  let budgetExhausted = false
  for (const path of looked) {
    const folder = resolveSafeWorkspaceDirectory(path)
    if (!folder) continue
    directories.push(folder.root)
    if (budget === 0) budgetExhausted = true
    const file = await findInstructions(folder, budget)
    if (!file?.content.trim()) continue
    files.push(file)
    budget = file.truncated ? 0 : budget - file.content.length
    budgetExhausted ||= file.truncated
  }
  return { directories, files, skippedDirectoryCount: wanted.length - directories.length, budgetExhausted }
}

/** Null for a folder of the system, for one that holds all that a person has, and for one that isn't there. */
function resolveSafeWorkspaceDirectory(path: string): WriteGrant | null {
  const folder = isAbsolute(path) ? createExistingDirectoryGrant(path) : null
  return folder && ![folder.root, folder.canonicalRoot].some(isUnsafeResolvedPath) ? folder : null
}

/** The first one counts, even when it is empty. */
async function findInstructions({ root, canonicalRoot }: WriteGrant, budget: number): Promise<InstructionFile | null> {
  for (const name of budget > 0 ? WORKSPACE_INSTRUCTION_FILENAMES : []) {
    const file = await readInstructionFile(join(root, name), canonicalRoot, budget).catch(() => null) // as good as missing
    if (file) return file
  }
  return null
}

/** Null for what is no file, or lies elsewhere. */
async function readInstructionFile(
  filePath: string,
  canonicalRoot: string,
  budget: number,
): Promise<InstructionFile | null> {
  if (!(await lstat(filePath)).isFile()) return null
  return withOpenFile(filePath, async file => {
    const [opened, place] = await Promise.all([file.stat(), realpath(filePath)])
    const named = await lstat(place)
    // The file may have given way to a link since it was looked at.
    const isSame = named.dev === opened.dev && named.ino === opened.ino
    if (!opened.isFile() || !isSame || !isInside(canonicalRoot, place)) return null

    const length = Math.min(opened.size, (budget + 1) * BYTES_PER_CHARACTER)
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, 0)
    const text = new TextDecoder().decode(buffer.subarray(0, bytesRead))
    const content = cutText(text, budget)
    return { filePath, content, truncated: opened.size > bytesRead || text.length > content.length }
  })
}

const pathKey = (path: string) => (process.platform === 'win32' ? path.toLowerCase() : path)
