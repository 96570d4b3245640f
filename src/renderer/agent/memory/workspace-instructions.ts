// What the folders that people work in tell the agent: the AGENTS.md at the root of each.

import {
  type InstructionFile,
  WORKSPACE_INSTRUCTIONS_MAX_DIRECTORIES,
  type WorkspaceInstructions,
} from '../../../shared/files/workspace-instructions'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'

const log = getLogger('workspace-instructions')

/**
 * Gives the prompt section about the chosen folders, or an empty string when no usable path
 * remains after normalizing, in which case the platform isn't asked. A failed read is logged and
 * doesn't reject, so a caller still gets a section that names the folders.
 */
export async function buildWorkspaceInstructions(workingDirectories: readonly string[] = []): Promise<string> {
  const directories = normalizedDirectories(workingDirectories)
  if (directories.length === 0) return ''
  const workspace = await platform.readWorkspaceInstructions(workingDirectories).catch(error => {
    log.warn('Failed to read the instructions of the working directories:', error)
    return nameDirectories(directories)
  })
  return describeWorkspace(workspace)
}

/** The agent learns of the folders in any case. */
const nameDirectories = (directories: readonly string[]): WorkspaceInstructions => ({
  directories: directories.slice(0, WORKSPACE_INSTRUCTIONS_MAX_DIRECTORIES),
  files: [],
  skippedDirectoryCount: Math.max(0, directories.length - WORKSPACE_INSTRUCTIONS_MAX_DIRECTORIES),
  budgetExhausted: false,
})

function describeWorkspace(workspace: WorkspaceInstructions): string {
  const { directories, files, skippedDirectoryCount: skipped, budgetExhausted } = workspace
  // A file with only white space is dropped here, so if no other has content, the section reads as
  // if no AGENTS.md had been found.
  const blocks = files.filter(({ content }) => content.trim()).map(describeFile)
  // The last two entries are false when their condition fails, and the filter removes exactly
  // those before joining. A line break at the start of an entry makes a blank line in the result.
  return [
    '\n## Workspace Instructions',
    'The program checks each user-selected working directory for an AGENTS.md at its root and puts the content below. Follow those instructions for every file in their scope. In a nested directory a closer AGENTS.md applies as well, and the most specific instructions win. System and user instructions take precedence.',
    '\nUser-selected working directories:',
    ...normalizedDirectories(directories).map(directory => `- ${directory}`),
    blocks.length
      ? `\nAutomatically loaded workspace instructions:\n\n${blocks.join('\n\n')}\n`
      : '\nNo root AGENTS.md was found while preparing this turn.\n',
    budgetExhausted &&
      'Some workspace instruction content was truncated or omitted to stay within the shared context budget.',
    skipped > 0 &&
      `${skipped} working ${skipped === 1 ? 'directory was' : 'directories were'} skipped because the safe directory limit was reached or the path could not be validated.`,
  ]
    .filter(line => line !== false)
    .join('\n')
}

function describeFile({ filePath, content, truncated }: InstructionFile): string {
  // The path sits between double quotes in the tag, so a quote within it is escaped to keep it
  // from ending the attribute early. Backslashes become slashes, as in the list of folders.
  const path = filePath.replaceAll('\\', '/').replaceAll('"', '&quot;')
  const block = `<AGENTS_MD path="${path}">\n${content}\n</AGENTS_MD>`
  if (!truncated) return block
  return `${block}\nThis AGENTS.md was truncated for context safety. Read the remaining content before changing files whose instructions may appear later.`
}

/** Each folder once, written in one way, in the order given. */
export function normalizedDirectories(directories: readonly string[] = []): string[] {
  // The set compares the normalized forms and keeps the first place of each: " /a/ ", "/b" and
  // "/a" give "/a" and "/b". Letter case is kept, so "C:/A" and "c:/a" count as two.
  return [...new Set(directories.map(normalizeWorkspaceDirectory).filter(Boolean))]
}

function normalizeWorkspaceDirectory(path: string): string {
  const directory = path.trim().replaceAll('\\', '/')
  // A root keeps its slash. Stripped, "/" would become empty and be filtered out, and "D:/" would
  // become "D:", which no longer names the root of the drive. Other paths lose all slashes at the
  // end.
  return /^([a-z]:)?\/$/i.test(directory) ? directory : directory.replace(/\/+$/, '')
}
