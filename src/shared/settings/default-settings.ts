import { ORVENNA_PROVIDER, ORVENNA_PROVIDER_ID, ORVENNA_PROVIDER_SETTINGS } from '../providers/orvenna'
import { getDefaultInterfaceColors } from './interface-colors'
import { DEFAULT_SYSTEM_PROMPT } from './prompts'
import { createDefaultSkillSettings, type Settings, Theme } from './settings'
import { createDefaultShortcuts } from './shortcuts'

/** The settings of a fresh installation; each call makes records of its own. */
export function createDefaultSettings(): Settings {
  return {
    providers: { [ORVENNA_PROVIDER_ID]: structuredClone(ORVENNA_PROVIDER_SETTINGS) },
    customProviders: [structuredClone(ORVENNA_PROVIDER)],
    defaultChatModel: { provider: ORVENNA_PROVIDER_ID, model: 'gpt-6-luna' },
    threadNamingModel: { provider: ORVENNA_PROVIDER_ID, model: 'gpt-6-luna' },
    defaultEmbeddingModel: undefined,
    defaultRerankModel: undefined,

    showWordCount: false,
    showTokenCount: false,
    showTokenUsed: true,
    showModelName: true,
    showMessageTimestamp: false,
    showFirstTokenLatency: false,
    showAvatar: true,
    hideSystemPromptMessage: false,
    messageLayout: 'bubble',
    autoScrollNewMessagesToTop: false,
    enableMarkdownRendering: true,
    enableMermaidRendering: true,
    enableLaTeXRendering: true,
    injectDefaultMetadata: true,
    autoPreviewArtifacts: false,
    autoCollapseCodeBlock: true,
    pasteLongTextAsAFile: true,
    autoGenerateTitle: true,
    autoCompaction: true,
    compactionThreshold: 0.6,
    pauseOnToolCallLimit: true,
    defaultPrompt: DEFAULT_SYSTEM_PROMPT,

    theme: Theme.System,
    interfaceColors: getDefaultInterfaceColors(),
    interfaceColorPresets: [],
    language: 'zh-Hans',
    fontSize: 14,
    spellCheck: true,
    allowReportingAndTracking: false,
    userAvatarKey: '',
    defaultAssistantAvatarKey: '',
    backgroundImageKey: '',
    backgroundImageOpacity: 0.16,
    autoLaunch: false,
    autoUpdate: false,
    betaUpdate: false,
    parlaneAIDesktopPromptDismissed: false,
    shortcuts: createDefaultShortcuts(),

    extension: {
      webSearch: {
        provider: 'bing',
        tavilyApiKey: '',
        bochaApiKey: '',
        queritApiKey: '',
        queritMaxResults: 5,
        queritTimeRange: 'none',
        searxngBaseUrl: '',
      },
      knowledgeBase: { models: { embedding: undefined, rerank: undefined } },
      documentParser: undefined,
    },
    mcp: { servers: [], enabledBuiltinServers: [] },
    skills: createDefaultSkillSettings(),
  }
}
