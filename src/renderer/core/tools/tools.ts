import type { PlainTextKey } from '../../locales/text-keys'

/** What the program knows of a tool by its name. */
export interface ToolTraits {
  /** What people call it. */
  title?: PlainTextKey
  /** Where its input holds the text whose lines people see grow. Without it they see a size. */
  progress?: 'code' | 'content' | 'edits'
  /** Stopped, it gives a result as a command does that was interrupted. Others fail. */
  stopsAs?: 'command'
  /** What the usage statistics call its approval; without it the approval isn't counted. */
  approval?: 'file_write' | 'file_edit'
  /** What it gives back holds no text of others, such as a page, a file or what a program prints. */
  tellsOnlyOfItself?: true
}

const tools = {
  // Files
  list_files: { title: 'List Files' },
  read_file: { title: 'Read File' },
  write_file: { title: 'Write File', progress: 'content', approval: 'file_write', tellsOnlyOfItself: true },
  edit_file: { title: 'Edit File', progress: 'edits', approval: 'file_edit', tellsOnlyOfItself: true },
  create_file: { title: 'Create File' },
  delete_file: { title: 'Delete File' },
  search_files: { title: 'Search Files' },
  search_file_content: { title: 'Search File Content' },
  file_search: { title: 'File Search' },
  code_search: { title: 'Code Search' },
  parse_file: { title: 'Parse File' },
  view_image: { title: 'View Image' },
  create_download: { title: 'Create Download', tellsOnlyOfItself: true },

  // Commands
  run_command: { title: 'Run Command' },
  user_exec: { title: 'Run Command', stopsAs: 'command' },
  code_execution: { title: 'Code Execution', progress: 'code', stopsAs: 'command' },
  terminal: { title: 'Terminal' },

  // Those that older chats have used in the closed room
  sandbox_bash: { title: 'Terminal' },
  sandbox_read: { title: 'Read File' },
  sandbox_write: { title: 'Write File', progress: 'content' },
  sandbox_edit: { title: 'Edit File', progress: 'edits' },
  sandbox_grep: { title: 'Search File Content' },
  sandbox_ls: { title: 'List Directory' },
  sandbox_find: { title: 'Find Files' },

  // What the model looks up
  web_search: { title: 'Web Search' },
  parse_link: { title: 'Parse Link' },
  list_session_attachments: { title: 'List Files' },
  query_session_attachment: { title: 'File Search' },
  read_session_attachment_parents: { title: 'Read File' },
  query_knowledge_base: { title: 'Query Knowledge Base' },
  get_files_meta: { title: 'Get Files Meta' },
  read_file_chunks: { title: 'Read File Chunks' },
  load_skill: { title: 'Load Skill', tellsOnlyOfItself: true }, // people have chosen what it gives
  install_skill: { title: 'Install Skill', tellsOnlyOfItself: true },

  // What it keeps
  save_memory: { tellsOnlyOfItself: true },
  delete_memory: { tellsOnlyOfItself: true },
} satisfies Record<string, ToolTraits>

export type ToolName = keyof typeof tools

const traits = new Map<string, ToolTraits>(Object.entries(tools))
const STRANGER: ToolTraits = {}

/** Stored chats and models name any tool, also one that is gone or never was: nothing is known of those. */
export function getToolTraits(toolName: string | undefined): ToolTraits {
  return (toolName !== undefined && traits.get(toolName)) || STRANGER
}
