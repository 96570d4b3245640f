import { asRecord } from '../../../shared/records'
import type { PlainTextKey } from '../../locales/text-keys'

/** What the program knows of a tool by its name. */
export interface ToolTraits {
  /** What people call it; else it keeps its name. */
  title?: PlainTextKey
  icon?: ToolIcon
  /** The field of its input that holds what runs. People see that, and all that it wrote. */
  runs?: 'command' | 'code'
  /** Where its input holds the text whose lines people see grow. Without it they see a size. */
  progress?: 'code' | 'content' | 'edits'
  /** Stopped, it gives a result as a command does that was interrupted. Others fail. */
  stopsAs?: 'command'
  /** What the usage statistics call its approval; without it the approval isn't counted. */
  approval?: 'file_write' | 'file_edit'
  /** What it gives back holds no text of others, such as a page, a file or what a program prints. Some results do. */
  tellsOnlyOfItself?: true | ((result: unknown) => boolean)
}

export type ToolIcon =
  | 'brain'
  | 'code'
  | 'database'
  | 'download'
  | 'external-link'
  | 'file'
  | 'file-minus'
  | 'file-search'
  | 'folder-search'
  | 'globe'
  | 'pen'
  | 'pencil'
  | 'photo'
  | 'play'
  | 'sparkles'
  | 'terminal'

const tools = {
  // Files
  list_files: { title: 'List Files', icon: 'file-search' },
  read_file: { title: 'Read File', icon: 'file' },
  write_file: {
    title: 'Write File',
    icon: 'pen',
    progress: 'content',
    approval: 'file_write',
    tellsOnlyOfItself: true,
  },
  edit_file: { title: 'Edit File', icon: 'pencil', progress: 'edits', approval: 'file_edit', tellsOnlyOfItself: true },
  create_file: { title: 'Create File', icon: 'file' },
  delete_file: { title: 'Delete File', icon: 'file-minus' },
  search_files: { title: 'Search Files', icon: 'file-search' },
  search_file_content: { title: 'Search File Content', icon: 'file-search' },
  file_search: { title: 'File Search', icon: 'file-search' },
  code_search: { title: 'Code Search', icon: 'file-search' },
  parse_file: { title: 'Parse File', icon: 'file' },
  view_image: { title: 'View Image', icon: 'photo' },
  create_download: { title: 'Create Download', icon: 'download', tellsOnlyOfItself: true },

  // Commands
  run_command: { title: 'Run Command', runs: 'command' },
  user_exec: { title: 'Run Command', icon: 'terminal', runs: 'command', stopsAs: 'command' },
  code_execution: { title: 'Code Execution', icon: 'play', runs: 'code', progress: 'code', stopsAs: 'command' },
  terminal: { title: 'Terminal', icon: 'terminal' },

  // Those that older chats have used in the closed room
  sandbox_bash: { title: 'Terminal', icon: 'terminal' },
  sandbox_read: { title: 'Read File', icon: 'file' },
  sandbox_write: { title: 'Write File', icon: 'pen', progress: 'content' },
  sandbox_edit: { title: 'Edit File', icon: 'pencil', progress: 'edits' },
  sandbox_grep: { title: 'Search File Content', icon: 'file-search' },
  sandbox_ls: { title: 'List Directory', icon: 'folder-search' },
  sandbox_find: { title: 'Find Files', icon: 'folder-search' },

  // What the model looks up
  web_search: { title: 'Web Search', icon: 'globe' },
  parse_link: { title: 'Parse Link', icon: 'external-link' },
  list_session_attachments: { title: 'List Files', icon: 'file-search' },
  query_session_attachment: { title: 'File Search', icon: 'file-search' },
  read_session_attachment_parents: { title: 'Read File', icon: 'file' },
  query_knowledge_base: { title: 'Query Knowledge Base', icon: 'database' },
  get_files_meta: { title: 'Get Files Meta', icon: 'file-search' },
  read_file_chunks: { title: 'Read File Chunks', icon: 'file' },
  load_skill: {
    title: 'Load Skill',
    icon: 'sparkles',
    tellsOnlyOfItself: result => asRecord(result)?.isBuiltin === true,
  },
  install_skill: { title: 'Install Skill', tellsOnlyOfItself: true },

  // What it keeps, and what it reads of the program
  save_memory: { title: 'Save Memory', icon: 'brain', tellsOnlyOfItself: true },
  delete_memory: { title: 'Delete Memory', icon: 'brain', tellsOnlyOfItself: true },
  /** Its first words say what people read in place of a title. */
  parlane_cli: { icon: 'sparkles', tellsOnlyOfItself: result => asRecord(result)?.accepted === true },
} satisfies Record<string, ToolTraits>

export type ToolName = keyof typeof tools

const traits = new Map<string, ToolTraits>(Object.entries(tools))
const STRANGER: ToolTraits = {}

/** Stored chats and models name any tool, also one that is gone or never was: nothing is known of those. */
export function getToolTraits(toolName: string | undefined): ToolTraits {
  return (toolName !== undefined && traits.get(toolName)) || STRANGER
}
