import {
  IconBooks,
  IconBrain,
  IconFolder,
  IconPlug,
  type IconProps,
  IconPuzzle,
  IconTerminal2,
  IconWorldSearch,
} from '@tabler/icons-react'
import type { ComponentType, ReactNode } from 'react'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { featureFlags } from '../../../../platform/feature-flags'
import { KnowledgeBasePage, KnowledgeBaseSummary } from './knowledge-base'
import { McpPage, McpSummary } from './mcp-servers'
import { MemoryPage, MemorySettingsGate, MemorySummary, MemoryTag } from './memory'
import type { PanelChat } from './panel-chat'
import { ApprovalModePage, ApprovalModeTag, WorkingDirectoryPage, WorkingDirectorySummary } from './permission-pages'
import { SkillsPage, SkillsSummary } from './skills'
import { WebSearchNotice, WebSearchPage, WebSearchSummary, WebSearchSwitch } from './web-search'

type ForChat = ComponentType<{ chat: PanelChat }>

/** A row of the panel and the page behind it. */
export interface Feature {
  label: PlainTextKey
  /** The label is a name, the same in every language. */
  noTranslate?: boolean
  icon: ComponentType<IconProps>
  /** Where the rest of it is set. */
  settingsPath?: string
  /** Leaves the way there out for chats that it does not concern. */
  SettingsGate?: ComponentType<{ chat: PanelChat; children: ReactNode }>
  /** False where nothing answers it. */
  isOffered?: boolean
  /** Can be looked at in other chats, but not used. */
  needsWorkMode?: boolean
  /** After the label, such as a number. */
  Summary?: ForChat
  /** At the end of the row, which has an arrow there without it. */
  Tag?: ForChat
  /** The same, for what people can switch without going in. */
  Switch?: ForChat
  /** Below the row. */
  Notice?: ForChat
  Page: ForChat
}

export const BUILT_IN = listOffered([
  {
    label: 'Web Search',
    icon: IconWorldSearch,
    settingsPath: '/web-search',
    Summary: WebSearchSummary,
    Switch: WebSearchSwitch,
    Notice: WebSearchNotice,
    Page: WebSearchPage,
  },
  {
    label: 'Memory',
    icon: IconBrain,
    settingsPath: '/agent',
    SettingsGate: MemorySettingsGate,
    Summary: MemorySummary,
    Tag: MemoryTag,
    Page: MemoryPage,
  },
  {
    label: 'Code Execution',
    isOffered: featureFlags.agentMode,
    icon: IconTerminal2,
    needsWorkMode: true,
    Tag: ApprovalModeTag,
    Page: ApprovalModePage,
  },
])

export const EXTENSIONS = listOffered([
  {
    label: 'Skills',
    isOffered: featureFlags.skills,
    noTranslate: true,
    icon: IconPuzzle,
    settingsPath: '/skills',
    needsWorkMode: true,
    Summary: SkillsSummary,
    Page: SkillsPage,
  },
  {
    label: 'MCP',
    isOffered: featureFlags.mcp,
    icon: IconPlug,
    settingsPath: '/mcp',
    needsWorkMode: true,
    Summary: McpSummary,
    Page: McpPage,
  },
  {
    label: 'Knowledge Base',
    isOffered: featureFlags.knowledgeBase,
    icon: IconBooks,
    settingsPath: '/knowledge-base',
    Summary: KnowledgeBaseSummary,
    Page: KnowledgeBasePage,
  },
  {
    label: 'Working Directory',
    isOffered: featureFlags.agentMode,
    icon: IconFolder,
    needsWorkMode: true,
    Summary: WorkingDirectorySummary,
    Page: WorkingDirectoryPage,
  },
])

function listOffered(features: readonly Feature[]): readonly Feature[] {
  return features.filter(({ isOffered = true }) => isOffered)
}
