// What the folders that people work in tell the agent: the AGENTS.md at the root of each.

export const WORKSPACE_INSTRUCTIONS_MAX_DIRECTORIES = 20

/** What was read of the working directories. */
export interface WorkspaceInstructions {
  /** Those that were accepted. */
  directories: readonly string[]
  files: readonly { filePath: string; content: string; truncated: boolean }[]
  skippedDirectoryCount: number
  /** Something was cut, or not read at all, as the others took all the room. */
  budgetExhausted: boolean
}

export async function buildWorkspaceInstructions(workingDirectories: readonly string[] = []): Promise<string> {
  const directories = normalizedDirectories(workingDirectories)
  if (directories.length === 0) return ''
  return describeWorkspace(nameDirectories(directories))
}

/** Stands in until the main process reads the files: the agent learns of the folders only. */
const nameDirectories = (directories: readonly string[]): WorkspaceInstructions => ({
  directories: directories.slice(0, WORKSPACE_INSTRUCTIONS_MAX_DIRECTORIES),
  files: [],
  skippedDirectoryCount: Math.max(0, directories.length - WORKSPACE_INSTRUCTIONS_MAX_DIRECTORIES),
  budgetExhausted: false,
})

export function describeWorkspace(workspace: WorkspaceInstructions): string {
  const { directories, files, skippedDirectoryCount: skipped, budgetExhausted } = workspace
  const blocks = files.filter(({ content }) => content.trim()).map(describeFile)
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

function describeFile({ filePath, content, truncated }: WorkspaceInstructions['files'][number]): string {
  const path = filePath.replaceAll('\\', '/').replaceAll('"', '&quot;')
  const block = `<AGENTS_MD path="${path}">\n${content}\n</AGENTS_MD>`
  if (!truncated) return block
  return `${block}\nThis AGENTS.md was truncated for context safety. Read the remaining content before changing files whose instructions may appear later.`
}

/** Each folder once, written in one way, in the order given. */
export function normalizedDirectories(directories: readonly string[] = []): string[] {
  return [...new Set(directories.map(normalizeWorkspaceDirectory).filter(Boolean))]
}

function normalizeWorkspaceDirectory(path: string): string {
  const directory = path.trim().replaceAll('\\', '/')
  return /^([a-z]:)?\/$/i.test(directory) ? directory : directory.replace(/\/+$/, '')
}
