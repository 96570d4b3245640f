/*
 * Turns a tool's name into the Tabler icon drawn beside its call, by way of the `icon` trait in
 * the tool's traits. A tool whose traits name no icon gets the code icon.
 */
import {
  type Icon,
  IconBrain,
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
import { getToolTraits, type ToolIcon } from '../../../../core/tools/tools'

export const getToolIcon = (toolName: string): Icon => ICONS[getToolTraits(toolName).icon ?? 'code']

/**
 * Being a `Record` over `ToolIcon`, the table must have an entry for each icon name, or it does
 * not compile.
 */
const ICONS: Record<ToolIcon, Icon> = {
  brain: IconBrain,
  code: IconCode,
  database: IconDatabase,
  download: IconDownload,
  'external-link': IconExternalLink,
  file: IconFile,
  'file-minus': IconFileMinus,
  'file-search': IconFileSearch,
  'folder-search': IconFolderSearch,
  globe: IconWorld,
  pen: IconWriting,
  pencil: IconPencil,
  photo: IconPhoto,
  play: IconPlayerPlay,
  sparkles: IconSparkles,
  terminal: IconTerminal2,
}
