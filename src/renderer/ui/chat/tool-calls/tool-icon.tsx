/*
 * Finds the icon for a tool by its name, from a table that is written by icon and turned round
 * once when the module loads.
 */
import {
  type Icon,
  IconCode,
  IconDatabase,
  IconDownload,
  IconExternalLink,
  IconFile,
  IconFileMinus,
  IconFileSearch,
  IconFolderSearch,
  IconPencil,
  IconPhoto,
  IconPlayerPlay,
  IconSparkles,
  IconTerminal2,
  IconWorld,
  IconWriting,
} from '@tabler/icons-react'

/**
 * The map is declared further down, which works because it is read only when the function is
 * called, after the module has loaded.
 */
export function getToolIcon(toolName: string): Icon {
  // A name that is not in the table gets the code icon, so a new tool can be drawn before it has a
  // row.
  return icons.get(toolName) ?? IconCode
}

/**
 * Each row becomes one pair per name: the IconTerminal2 row gives three, all with the same icon. A
 * name listed twice would take the icon of the later row, as a Map keeps the last value. The inner
 * "as const" keeps each pair a tuple, which the Map constructor needs.
 */
const icons = new Map<string, Icon>(
  (
    [
      [IconWorld, ['web_search']],
      [IconTerminal2, ['terminal', 'sandbox_bash', 'user_exec']],
      [
        IconFileSearch,
        [
          'code_search',
          'file_search',
          'search_files',
          'list_files',
          'get_files_meta',
          'search_file_content',
          'sandbox_grep',
          'list_session_attachments',
          'query_session_attachment',
        ],
      ],
      [IconFolderSearch, ['sandbox_ls', 'sandbox_find']],
      [IconDatabase, ['query_knowledge_base']],
      [IconExternalLink, ['parse_link']],
      [
        IconFile,
        [
          'create_file',
          'read_file',
          'read_file_chunks',
          'parse_file',
          'sandbox_read',
          'read_session_attachment_parents',
        ],
      ],
      [IconPencil, ['edit_file', 'sandbox_edit']],
      [IconWriting, ['write_file', 'sandbox_write']],
      [IconFileMinus, ['delete_file']],
      [IconPlayerPlay, ['code_execution']],
      [IconDownload, ['create_download']],
      [IconSparkles, ['load_skill', 'parlane_cli']],
      [IconPhoto, ['view_image']],
    ] as const
  ).flatMap(([icon, toolNames]) => toolNames.map(name => [name, icon] as const)),
)
