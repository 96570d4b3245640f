/** What the program knows of a tool by its name. */
export interface ToolTraits {
  /** Where its input holds the text whose lines people see grow. Without it they see a size. */
  progress?: 'code' | 'content' | 'edits'
  /** Stopped, it gives a result as a command does that was interrupted. Others fail. */
  stopsAs?: 'command'
  /** What the usage statistics call its approval; without it the approval isn't counted. */
  approval?: 'file_write' | 'file_edit'
}

const tools = {
  user_exec: { stopsAs: 'command' },
  code_execution: { progress: 'code', stopsAs: 'command' },
  write_file: { progress: 'content', approval: 'file_write' },
  edit_file: { progress: 'edits', approval: 'file_edit' },
  sandbox_write: { progress: 'content' },
  sandbox_edit: { progress: 'edits' },
  view_image: {},
} satisfies Record<string, ToolTraits>

export type ToolName = keyof typeof tools

const traits = new Map<string, ToolTraits>(Object.entries(tools))
const STRANGER: ToolTraits = {}

/** Stored chats and models name any tool, also one that is gone or never was: nothing is known of those. */
export function getToolTraits(toolName: string | undefined): ToolTraits {
  return (toolName !== undefined && traits.get(toolName)) || STRANGER
}
