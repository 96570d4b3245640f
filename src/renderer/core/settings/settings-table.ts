// What people see of each setting, and what a model may read of it. The pages of the settings and the agent's command
// are made from these rows.
import { range } from 'es-toolkit'
import { isProxyAddress } from '../../../shared/requests/proxy-address'
import { LANGUAGES, languageNameMap } from '../../../shared/settings/languages'
import { Theme } from '../../../shared/settings/settings'
import { CHAT_PARSER_OPTIONS } from './document-parsers'
import type { SettingPath, SettingValue } from './setting-path'
import type { SettingRow } from './setting-row'
import { getDefaultDocumentParser } from './stored-settings'
import { WEB_SEARCH_PROVIDERS } from './web-search-setup'

/** The settings that have no row. */
type Rowless =
  // Lists and more, with screens of their own
  | 'providers'
  | 'customProviders'
  | 'favoritedModels'
  | `mcp.${string}`
  | 'skills.enabledSkillNames'
  | `interfaceColor${string}`
  | `shortcuts.${string}`
  // Beside what they change
  | 'skills.translationEnabled'
  | 'topP'
  | 'userAvatarKey'
  | 'defaultAssistantAvatarKey'
  | `backgroundImage${string}`
  | 'defaultPrompt'
  | 'compactionPrompt'
  | 'pauseOnToolCallLimit'
  // What the program remembers by itself
  | 'serviceKey'
  | 'languageInited'
  | 'memoryStateToken'
  | 'parlaneAIDesktopPromptDismissed'
  | `extension.knowledgeBase.${string}`
  | 'skills.builtinDefaultsInitialized'
  | 'skills.appliedDefaultBuiltinSkillNames'
  | `loftwell${string}`
  // Obeyed, though no page shows them yet
  | 'maxTokens'

/**
 * Exclude checks the paths of SettingPath one by one and drops each that fits an entry of Rowless.
 * A template entry takes a whole family: `shortcuts.${string}` fits "shortcuts.quickToggle", while
 * `loftwell${string}`, which has no dot, fits the bare name as well as longer ones. Whatever is
 * left must have a row in the table, so a new path that fits no entry stops the build until it
 * gets a row or is added to Rowless. Exclude accepts entries that fit no path, so one that is
 * misspelt or outdated raises no error here.
 */
export type TabledSetting = Exclude<SettingPath, Rowless>

/**
 * Each row is typed by the value of its own path, so a row written for one setting can't be put
 * under another whose value has a different type. No key is optional, and the annotation on the
 * literal also refuses keys that aren't tabled: a forgotten row and a surplus one both fail to
 * compile. The readonly mark covers only the replacing of rows, and only while compiling; nothing
 * is frozen at run time.
 */
type Table = { readonly [Path in TabledSetting]: SettingRow<SettingValue<Path>> }

/** Of what its page draws by itself. */
const CHAT_SETTINGS = 'Settings > Chat Settings'

/**
 * Rows come in three shapes: with a page and a control, with only a location beside toldAs, and,
 * for showTokenCount, with toldAs alone. Secrets such as the API keys have no toldAs, and neither
 * has the proxy; keep that in mind when adding a row. Dotted keys are flat names, not nested
 * objects. Computed parts are worked out once, when the module loads: range(1, 11) leaves out its
 * end and gives the numbers 1 to 10, with text only in their labels, and
 * getDefaultDocumentParser(true) gives "local" whatever the platform, so the absent value of that
 * row doesn't vary.
 */
export const settingsTable: Table = {
  language: {
    page: 'General Settings',
    section: 'Display Settings',
    label: 'Language',
    control: 'choice',
    options: LANGUAGES.map(value => ({ value, label: { inEveryLanguage: languageNameMap[value] } })),
    // The system's language has no say any more.
    alsoStores: { languageInited: true },
    toldAs: { name: 'appearance.language', description: 'App display language.' },
  },
  theme: {
    page: 'General Settings',
    section: 'Display Settings',
    label: 'Theme',
    control: 'choice',
    options: [
      { value: Theme.System, label: 'Follow System', toldAs: 'system' },
      { value: Theme.Light, label: 'Light Mode', toldAs: 'light' },
      { value: Theme.Dark, label: 'Dark Mode', toldAs: 'dark' },
    ],
    toldAs: { name: 'appearance.theme', description: 'App color theme.' },
  },
  fontSize: {
    page: 'General Settings',
    section: 'Display Settings',
    label: 'Font Size',
    control: 'slider',
    min: 10,
    max: 22,
    mark: 14,
    toldAs: { name: 'appearance.font-size', description: 'Font size of messages.' },
  },
  startupPage: {
    page: 'General Settings',
    section: 'Display Settings',
    label: 'Startup Page',
    control: 'radio',
    options: [
      { value: 'home', label: 'Home Page' },
      { value: 'session', label: 'Last Session' },
    ],
    absent: 'home',
    toldAs: { name: 'app.startup-page', description: 'Page shown at startup.' },
  },
  proxy: {
    page: 'General Settings',
    label: 'Network Proxy',
    control: 'text',
    placeholder: 'socks5://127.0.0.1:6153',
    // Empty text has to pass before the address is looked at, since emptying the field is how a
    // proxy is taken away again. Anything else is left to isProxyAddress, including text of
    // nothing but spaces, which isn't empty here. For the placeholder, for example, !text is false
    // and isProxyAddress decides alone.
    accepts: text => !text || isProxyAddress(text),
    needs: 'desktop',
  },
  allowReportingAndTracking: {
    page: 'General Settings',
    section: 'Error Reporting',
    label: 'Enable optional anonymous reporting of crash and event data',
    description:
      'Parlane respects your privacy and only uploads anonymous error data and events when necessary. You can change your preferences at any time in the settings.',
    control: 'checkbox',
  },
  autoLaunch: {
    page: 'General Settings',
    label: 'Launch at system startup',
    control: 'switch',
    needs: 'desktop',
    toldAs: { name: 'app.auto-launch', description: 'Launch Parlane at system startup.' },
  },
  autoUpdate: {
    page: 'General Settings',
    label: 'Automatic updates',
    control: 'switch',
    needs: 'updater',
    toldAs: { name: 'app.auto-update', description: 'Automatically check for stable updates.' },
  },
  betaUpdate: {
    page: 'General Settings',
    label: 'Beta updates',
    control: 'switch',
    needs: 'updater',
    toldAs: { name: 'app.beta-update', description: 'Include beta updates.' },
  },

  stream: {
    page: 'Chat Settings',
    label: 'Stream output',
    control: 'switch',
    absent: true,
    toldAs: { name: 'chat.stream', description: 'Stream model responses.' },
  },
  temperature: {
    absent: 0.7,
    location: CHAT_SETTINGS,
    toldAs: { name: 'chat.temperature', description: 'Default model temperature.' },
  },
  maxContextMessageCount: {
    absent: Number.MAX_SAFE_INTEGER,
    location: CHAT_SETTINGS,
    toldAs: { name: 'chat.max-context-messages', description: 'Default maximum context message count.' },
  },

  messageLayout: {
    location: CHAT_SETTINGS,
    toldAs: { name: 'chat.message-layout', description: 'Message layout style.' },
  },
  showAvatar: {
    page: 'Chat Settings',
    section: 'Display',
    label: 'Show Avatar',
    control: 'switch',
    toldAs: { name: 'chat.show-avatar', description: 'Show chat avatars.' },
  },
  hideSystemPromptMessage: {
    page: 'Chat Settings',
    section: 'Display',
    label: 'Hide system prompt',
    control: 'switch',
  },
  autoScrollNewMessagesToTop: {
    page: 'Chat Settings',
    section: 'Display',
    label: 'Auto-scroll new messages to top',
    control: 'switch',
  },
  showWordCount: {
    page: 'Chat Settings',
    section: 'Display',
    label: 'show message word count',
    control: 'switch',
    toldAs: { name: 'chat.show-word-count', description: 'Show message word counts.' },
  },
  showTokenUsed: {
    page: 'Chat Settings',
    section: 'Display',
    label: 'show message token usage',
    control: 'switch',
    toldAs: { name: 'chat.show-token-used', description: 'Show model token usage.' },
  },
  showModelName: {
    page: 'Chat Settings',
    section: 'Display',
    label: 'show model name',
    control: 'switch',
    toldAs: { name: 'chat.show-model-name', description: 'Show model names on messages.' },
  },
  showMessageTimestamp: {
    page: 'Chat Settings',
    section: 'Display',
    label: 'show message timestamp',
    control: 'switch',
    toldAs: { name: 'chat.show-message-timestamp', description: 'Show message timestamps.' },
  },
  showFirstTokenLatency: {
    page: 'Chat Settings',
    section: 'Display',
    label: 'show first token latency',
    control: 'switch',
  },
  showTokenCount: { toldAs: { name: 'chat.show-token-count', description: 'Show estimated message token counts.' } },

  autoCollapseCodeBlock: {
    page: 'Chat Settings',
    section: 'Function',
    label: 'Auto-collapse code blocks',
    control: 'switch',
  },
  autoGenerateTitle: {
    page: 'Chat Settings',
    section: 'Function',
    label: 'Auto-Generate Chat Titles',
    control: 'switch',
    toldAs: { name: 'chat.auto-generate-title', description: 'Automatically name new chats.' },
  },
  spellCheck: {
    page: 'Chat Settings',
    section: 'Function',
    label: 'Spell Check',
    control: 'switch',
    absent: true,
    toldAs: { name: 'appearance.spell-check', description: 'Enable spell checking.' },
  },
  enableMarkdownRendering: {
    page: 'Chat Settings',
    section: 'Function',
    label: 'Markdown Rendering',
    control: 'switch',
    toldAs: { name: 'chat.markdown', description: 'Render Markdown.' },
  },
  enableLaTeXRendering: {
    page: 'Chat Settings',
    section: 'Function',
    label: 'LaTeX Rendering (Requires Markdown)',
    control: 'switch',
    toldAs: { name: 'chat.latex', description: 'Render LaTeX.' },
  },
  enableMermaidRendering: {
    page: 'Chat Settings',
    section: 'Function',
    label: 'Mermaid Diagrams & Charts Rendering',
    control: 'switch',
    toldAs: { name: 'chat.mermaid', description: 'Render Mermaid diagrams.' },
  },
  injectDefaultMetadata: {
    page: 'Chat Settings',
    section: 'Function',
    label: 'Inject default metadata',
    description: 'e.g., Model Name, Current Date',
    control: 'switch',
  },
  autoPreviewArtifacts: {
    page: 'Chat Settings',
    section: 'Function',
    label: 'Auto-preview artifacts',
    description: 'Automatically render generated artifacts (e.g., HTML with CSS, JS, Tailwind)',
    control: 'switch',
  },
  pasteLongTextAsAFile: {
    page: 'Chat Settings',
    section: 'Function',
    label: 'Paste long text as a file',
    description:
      'Pasting long text will automatically insert it as a file, keeping chats clean and reducing token usage with prompt caching.',
    control: 'switch',
  },

  autoCompaction: {
    location: CHAT_SETTINGS,
    toldAs: { name: 'chat.auto-compaction', description: 'Automatically compact long contexts.' },
  },
  compactionThreshold: {
    location: CHAT_SETTINGS,
    toldAs: { name: 'chat.compaction-threshold', description: 'Context compaction threshold.' },
  },

  memoryEnabled: {
    page: 'Agent',
    label: 'Memory',
    description: 'Save facts from conversations and recall them in new chats. Works in both Chat and Work Mode.',
    control: 'switch',
    absent: true,
  },

  defaultChatModel: {
    page: 'Default Models',
    label: 'Default Chat Model',
    description: 'Parlane will use this model as the default for new chats.',
    control: 'model',
    models: 'chat',
    auto: 'Auto (Use Last Used)',
  },
  threadNamingModel: {
    page: 'Default Models',
    label: 'Default Thread Naming Model',
    description: 'Parlane will automatically use this model to rename threads.',
    control: 'model',
    models: 'chat',
    auto: 'Auto (Use Chat Model)',
  },
  searchTermConstructionModel: {
    page: 'Default Models',
    label: 'Search Term Construction Model',
    description: 'Parlane will automatically use this model to construct search term.',
    control: 'model',
    models: 'chat',
    auto: 'Auto (Use Chat Model)',
  },
  ocrModel: {
    page: 'Default Models',
    label: 'OCR Model',
    description: 'Parlane OCRs images with this model and sends the text to models without image support.',
    control: 'model',
    models: 'vision',
  },
  defaultEmbeddingModel: {
    page: 'Default Models',
    label: 'Default Embedding Model',
    description: 'When selected, Parlane will use this model instead of the automatic ParlaneAI embedding model.',
    control: 'model',
    models: 'embedding',
  },
  defaultRerankModel: {
    page: 'Default Models',
    label: 'Default Reranking Model',
    description: 'When selected, Parlane will use this model instead of the automatic ParlaneAI reranking model.',
    control: 'model',
    models: 'rerank',
  },

  'extension.webSearch.provider': {
    page: 'Web Search',
    label: 'Search Provider',
    control: 'choice',
    // The hosted search is chosen in the message box.
    options: WEB_SEARCH_PROVIDERS.filter(({ value }) => value !== 'build-in').map(({ value, label }) => ({
      value,
      label: { inEveryLanguage: label },
    })),
  },
  'extension.webSearch.tavilyApiKey': { page: 'Web Search', label: 'Tavily API Key', control: 'checked' },
  'extension.webSearch.bochaApiKey': { page: 'Web Search', label: 'BoCha API Key', control: 'checked' },
  'extension.webSearch.queritApiKey': { page: 'Web Search', label: 'Querit API Key', control: 'checked' },
  'extension.webSearch.searxngBaseUrl': { page: 'Web Search', label: 'SearXNG Instance URL', control: 'checked' },
  'extension.webSearch.queritMaxResults': {
    page: 'Web Search',
    section: 'Querit Search Options',
    label: 'Max Results',
    help: 'Maximum number of results to return.',
    control: 'choice',
    options: range(1, 11).map(value => ({ value, label: { inEveryLanguage: String(value) } })),
    absent: 5,
  },
  'extension.webSearch.queritTimeRange': {
    page: 'Web Search',
    section: 'Querit Search Options',
    label: 'Time Range',
    help: 'Time range of the search. For example, the last month.',
    control: 'choice',
    options: [
      { value: 'none', label: 'None' },
      { value: 'd1', label: 'Day' },
      { value: 'w1', label: 'Week' },
      { value: 'm1', label: 'Month' },
      { value: 'y1', label: 'Year' },
    ],
    absent: 'none',
  },

  'extension.documentParser.type': {
    page: 'Document Parser',
    label: 'Parser Type',
    control: 'choice',
    options: CHAT_PARSER_OPTIONS,
    absent: getDefaultDocumentParser(true).type,
  },
  'extension.documentParser.mineru.apiToken': {
    page: 'Document Parser',
    label: 'MinerU API Token',
    control: 'checked',
  },
}

/**
 * Object.keys is typed as giving plain strings, so the cast is needed; it holds because the
 * annotation on settingsTable refuses keys that are not tabled. The names come in the order the
 * rows are written, from "language" to "extension.documentParser.mineru.apiToken", because no key
 * looks like an integer, which would be moved to the front. Moving a row therefore moves its name
 * in this list too. The list is made once, and everyone who imports it shares the same array, so
 * copy it before sorting or changing it.
 */
export const tabledSettings = Object.keys(settingsTable) as TabledSetting[]
