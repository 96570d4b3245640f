import { isEqual } from 'es-toolkit'
import { expect, test } from 'vitest'
import { createDefaultSettings } from './default-settings'
import { SettingsSchema } from './settings'

const model = { provider: 'orvenna', model: 'gpt-6-luna' }
const skillNames = ['parlane-product-info', 'loftwell']
const palette = (backgroundPrimary: string, backgroundSecondary: string, backgroundTertiary: string) => ({
  backgroundPrimary,
  backgroundSecondary,
  backgroundTertiary,
  brand: '#228be6',
})

/** What older profiles rely on. A setting that is new needs no line here. */
const newInstallation = {
  providers: { orvenna: { apiKey: '', apiPath: '/chat/completions' } },
  customProviders: [{ id: 'orvenna', isCustom: true }],
  defaultChatModel: model,
  threadNamingModel: model,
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
  defaultPrompt: 'You are a helpful assistant.',
  theme: 2,
  interfaceColors: { light: palette('#ffffff', '#f3f3f3', '#dee2e6'), dark: palette('#242424', '#3b3b3b', '#424242') },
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
  shortcuts: {
    quickToggle: 'Alt+`',
    inputBoxFocus: 'mod+i',
    inputBoxWebBrowsingMode: 'mod+e',
    newChat: 'mod+n',
    newPictureChat: '',
    sessionListNavNext: 'mod+tab',
    sessionListNavPrev: 'mod+shift+tab',
    sessionListNavTargetIndex: 'mod',
    messageListRefreshContext: 'mod+shift+n',
    dialogOpenSearch: 'mod+k',
    optionNavUp: 'up',
    optionNavDown: 'down',
    optionSelect: 'enter',
    inputBoxSendMessage: 'Enter',
    inputBoxSendMessageWithoutResponse: 'Ctrl+Enter',
  },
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
    knowledgeBase: { models: {} },
  },
  mcp: { servers: [], enabledBuiltinServers: [] },
  skills: {
    enabledSkillNames: skillNames,
    translationEnabled: true,
    builtinDefaultsInitialized: true,
    appliedDefaultBuiltinSkillNames: skillNames,
  },
}

const absentAtFirst = [
  ...['compactionPrompt', 'languageInited', 'memoryEnabled', 'memoryStateToken', 'proxy', 'serviceKey', 'startupPage'],
  ...['favoritedModels', 'ocrModel', 'searchTermConstructionModel', 'defaultEmbeddingModel', 'defaultRerankModel'],
  ...['maxContextMessageCount', 'maxTokens', 'stream', 'temperature', 'topP'],
  ...['loftwellPublishKey', 'loftwellSessionPublications', 'loftwellSlugs'],
]

test('what a new installation begins with', () => {
  const settings = createDefaultSettings()
  expect(settings).toMatchObject(newInstallation)
  expect(absentAtFirst.filter(field => Reflect.get(settings, field) !== undefined)).toEqual([])
})

/** What each field becomes that holds a value, where that is something else than in a new installation. */
function findOthers(value: unknown): Record<string, unknown> {
  const initial = createDefaultSettings()
  const found = [...Object.keys(newInstallation), ...absentAtFirst].map(field => {
    const { data } = SettingsSchema.safeParse({ ...initial, [field]: value })
    return [field, data ? (Reflect.get(data, field) ?? 'absent') : 'refused']
  })
  return Object.fromEntries(found.filter(([field, read]) => !isEqual(read, Reflect.get(initial, field) ?? 'absent')))
}

const all = (fields: string, read: string) => Object.fromEntries(fields.split(' ').map(field => [field, read]))

test('what a field has that was cleared, where it is not what a new installation has', () => {
  expect(findOthers(undefined)).toEqual({
    autoUpdate: true,
    ...all('extension language mcp shortcuts theme', 'refused'),
    ...all('customProviders defaultChatModel providers threadNamingModel', 'absent'),
    ...all('allowReportingAndTracking defaultPrompt messageLayout spellCheck', 'absent'),
    ...all('backgroundImageKey defaultAssistantAvatarKey userAvatarKey', 'absent'),
    ...all('showAvatar showFirstTokenLatency showMessageTimestamp showModelName', 'absent'),
    ...all('hideSystemPromptMessage showTokenCount showTokenUsed showWordCount', 'absent'),
  })
})

test('what an unreadable field counts as, where the record is not refused', () => {
  const read = Object.entries(findOthers(Symbol())).filter(([, found]) => found !== 'refused')
  expect(Object.fromEntries(read)).toEqual({
    stream: true,
    ...all('customProviders defaultChatModel providers threadNamingModel', 'absent'),
  })
})
