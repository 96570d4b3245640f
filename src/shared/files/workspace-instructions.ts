export const WORKSPACE_INSTRUCTIONS_MAX_DIRECTORIES = 20

/** What was read of the folders that people work in. */
export interface WorkspaceInstructions {
  /** Those that were accepted. */
  directories: readonly string[]
  files: readonly InstructionFile[]
  skippedDirectoryCount: number
  /** Something was cut, or not read at all, as the others took all the room. */
  budgetExhausted: boolean
}

export interface InstructionFile {
  filePath: string
  content: string
  truncated: boolean
}
