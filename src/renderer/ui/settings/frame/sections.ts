import {
  IconAdjustmentsHorizontal,
  IconArchive,
  IconBooks,
  IconBox,
  IconCpu,
  IconFileText,
  IconKeyboard,
  IconMessages,
  IconPlugConnected,
  type IconProps,
  IconRobot,
  IconSparkles,
  IconWorldSearch,
} from '@tabler/icons-react'
import { lazyRouteComponent, Outlet, type RouteComponent } from '@tanstack/react-router'
import type { ComponentType } from 'react'
import type { PlainTextKey } from '../../../locales/text-keys'
import { featureFlags } from '../../../platform/feature-flags'
import { TestId } from '../../test-ids'

// The start of the program waits for none of them.
export const ParlaneAIAccountPage = lazyRouteComponent(
  () => import('../account/parlane-ai-account-page'),
  'ParlaneAIAccountPage',
)
const AgentSettingsPage = lazyRouteComponent(() => import('../agent/agent-settings-page'), 'AgentSettingsPage')
const ArchivedChats = lazyRouteComponent(() => import('../archive/archived-chats'), 'ArchivedChats')
const ChatSettingsPage = lazyRouteComponent(() => import('../chat/chat-settings-page'), 'ChatSettingsPage')
const DefaultModelsPage = lazyRouteComponent(() => import('../default-models/default-models-page'), 'DefaultModelsPage')
const DocumentParserSettings = lazyRouteComponent(
  () => import('../document-parser/document-parser-settings'),
  'DocumentParserSettings',
)
const GeneralSettings = lazyRouteComponent(() => import('../general/general-settings'), 'GeneralSettings')
const HotkeySettings = lazyRouteComponent(() => import('../hotkeys/hotkey-settings'), 'HotkeySettings')
const KnowledgeBasePage = lazyRouteComponent(() => import('../knowledge-base/knowledge-base-page'), 'KnowledgeBasePage')
const McpSettings = lazyRouteComponent(() => import('../mcp/mcp-settings'), 'McpSettings')
const ModelService = lazyRouteComponent(() => import('../model-service/model-service'), 'ModelService')
const ProviderPage = lazyRouteComponent(() => import('../provider/provider-page'), 'ProviderPage')
const SkillsSettings = lazyRouteComponent(() => import('../skills/skills-settings'), 'SkillsSettings')
const WebSearch = lazyRouteComponent(() => import('../web-search/web-search'), 'WebSearch')

interface SettingsSection {
  /** Its page is "/settings/" and this. */
  key: string
  label: PlainTextKey
  /** The label is a name, the same in every language. */
  noTranslate?: boolean
  icon: ComponentType<IconProps>
  page: RouteComponent
  /** Its cards lie side by side, in as many columns as there is room for. */
  isWide?: boolean
  /** Paths below the section's own, which its page shows in its `<Outlet />`, if it has one. */
  nested?: Readonly<Record<string, RouteComponent>>
  testId?: string
  /** False where nothing answers it. */
  isOffered?: boolean
}

const ALL: readonly SettingsSection[] = [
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
    isOffered: featureFlags.mcp,
    icon: IconPlugConnected,
    page: McpSettings,
    isWide: true,
  },
  {
    key: 'knowledge-base',
    label: 'Knowledge Base',
    isOffered: featureFlags.knowledgeBase,
    icon: IconBooks,
    page: KnowledgeBasePage,
  },
  {
    key: 'skills',
    label: 'Skills',
    isOffered: featureFlags.skills,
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
    key: 'chat',
    label: 'Chat Settings',
    icon: IconMessages,
    page: ChatSettingsPage,
    testId: TestId.settings.navChat,
  },
  {
    key: 'archive',
    label: 'Archived Chats',
    icon: IconArchive,
    page: ArchivedChats,
  },
  {
    key: 'hotkeys',
    label: 'Keyboard Shortcuts',
    icon: IconKeyboard,
    page: HotkeySettings,
  },
  {
    key: 'general',
    label: 'General Settings',
    icon: IconAdjustmentsHorizontal,
    page: GeneralSettings,
    testId: TestId.settings.navGeneral,
  },
]

/** The sections in the order of the list. */
export const ITEMS = ALL.filter(({ isOffered = true }) => isOffered)

/** So that none opens late, or blank for a moment. One after the other, whenever the program has nothing else to do. */
export async function preloadSettings(): Promise<void> {
  for (const { page, nested = {} } of ITEMS) {
    for (const component of [page, ...Object.values(nested)]) {
      await new Promise(resolve => requestIdleCallback(resolve))
      await component.preload?.()
    }
  }
}
