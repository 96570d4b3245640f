import {
  IconAdjustmentsHorizontal,
  IconArchive,
  IconBooks,
  IconBox,
  IconCpu,
  IconFileText,
  IconPlugConnected,
  type IconProps,
  IconRobot,
  IconSparkles,
  IconWorldSearch,
} from '@tabler/icons-react'
import { Outlet } from '@tanstack/react-router'
import type { ComponentType, FunctionComponent } from 'react'
import type { PlainTextKey } from '../../../locales/text-keys'
import { TestId } from '../../test-ids'
import { ParlaneAIAccountPage } from '../account/parlane-ai-account-page'
import { AgentSettingsPage } from '../agent/agent-settings-page'
import { ArchivedChats } from '../archive/archived-chats'
import { DefaultModelsPage } from '../default-models/default-models-page'
import { DocumentParserSettings } from '../document-parser/document-parser-settings'
import { GeneralSettings } from '../general/general-settings'
import { KnowledgeBasePage } from '../knowledge-base/knowledge-base-page'
import { McpSettings } from '../mcp/mcp-settings'
import { ModelService } from '../model-service/model-service'
import { ProviderPage } from '../provider/provider-page'
import { SkillsSettings } from '../skills/skills-settings'
import { WebSearch } from '../web-search/web-search'

interface SettingsSection {
  /** Its page is "/settings/" and this. */
  key: string
  label: PlainTextKey
  /** The label is a name, the same in every language. */
  noTranslate?: boolean
  icon: ComponentType<IconProps>
  page: FunctionComponent
  /** Its cards lie side by side, in as many columns as there is room for. */
  isWide?: boolean
  /** Paths below the section's own, which its page shows in its `<Outlet />`, if it has one. */
  nested?: Readonly<Record<string, FunctionComponent | undefined>>
  testId?: string
}

/** The sections in the order of the list. One that a platform lacks is left out here, by `featureFlags`. */
export const ITEMS: readonly SettingsSection[] = [
  {
    key: 'provider',
    label: 'Model Provider',
    icon: IconBox,
    page: Outlet,
    nested: { '/': ModelService, 'parlane-ai/': ParlaneAIAccountPage, $providerId: ProviderPage },
  },
  {
    key: 'default-models',
    label: 'Default Models',
    icon: IconCpu,
    page: DefaultModelsPage,
    testId: TestId.settings.navDefaultModels,
  },
  {
    key: 'web-search',
    label: 'Web Search',
    icon: IconWorldSearch,
    page: WebSearch,
  },
  {
    key: 'mcp',
    label: 'MCP',
    icon: IconPlugConnected,
    page: McpSettings,
    isWide: true,
  },
  {
    key: 'knowledge-base',
    label: 'Knowledge Base',
    icon: IconBooks,
    page: KnowledgeBasePage,
  },
  {
    key: 'skills',
    label: 'Skills',
    noTranslate: true,
    icon: IconSparkles,
    page: SkillsSettings,
    isWide: true,
  },
  {
    key: 'agent',
    label: 'Agent',
    icon: IconRobot,
    page: AgentSettingsPage,
  },
  {
    key: 'document-parser',
    label: 'Document Parser',
    icon: IconFileText,
    page: DocumentParserSettings,
  },
  {
    key: 'archive',
    label: 'Archived Chats',
    icon: IconArchive,
    page: ArchivedChats,
  },
  {
    key: 'general',
    label: 'General Settings',
    icon: IconAdjustmentsHorizontal,
    page: GeneralSettings,
    testId: TestId.settings.navGeneral,
  },
]
