import { type Settings, Theme } from '../../../../shared/settings/settings'
import { rendererApplication } from '../../../platform/application'
import { type DomainCommands, ParlaneCliUsageError, requirePositional } from './command-line'

interface ReadableSetting {
  key: string
  description: string
  /** Where people change it. */
  page: 'General Settings' | 'Chat Settings'
  read: (settings: Settings) => unknown
}

const general = (key: string, description: string, read: ReadableSetting['read']): ReadableSetting => ({
  key,
  description,
  page: 'General Settings',
  read,
})
const chat = (...[key, description, read]: Parameters<typeof general>): ReadableSetting => ({
  ...general(key, description, read),
  page: 'Chat Settings',
})

const THEME_NAMES = { [Theme.Dark]: 'dark', [Theme.Light]: 'light', [Theme.System]: 'system' }

/** Only what stands here can be read: everything else may hold a key, or what nobody wants to tell a model. */
const readableSettings: readonly ReadableSetting[] = [
  general('appearance.theme', 'App color theme.', ({ theme }) => THEME_NAMES[theme]),
  general('appearance.language', 'App display language.', ({ language }) => language),
  general('appearance.font-size', 'Base UI font size.', ({ fontSize }) => fontSize),
  chat('appearance.spell-check', 'Enable spell checking.', ({ spellCheck }) => Boolean(spellCheck)),
  chat('chat.stream', 'Stream model responses.', ({ stream }) => stream !== false),
  chat('chat.temperature', 'Default model temperature.', ({ temperature = 0.7 }) => temperature),
  chat(
    'chat.max-context-messages',
    'Default maximum context message count.',
    ({ maxContextMessageCount = Number.MAX_SAFE_INTEGER }) => maxContextMessageCount,
  ),
  chat('chat.show-word-count', 'Show message word counts.', ({ showWordCount }) => showWordCount),
  chat('chat.show-token-count', 'Show estimated message token counts.', ({ showTokenCount }) => showTokenCount),
  chat('chat.show-token-used', 'Show model token usage.', ({ showTokenUsed }) => showTokenUsed),
  chat('chat.show-model-name', 'Show model names on messages.', ({ showModelName }) => showModelName),
  chat('chat.show-message-timestamp', 'Show message timestamps.', ({ showMessageTimestamp }) => showMessageTimestamp),
  chat('chat.show-avatar', 'Show chat avatars.', ({ showAvatar }) => showAvatar),
  chat('chat.markdown', 'Render Markdown.', settings => settings.enableMarkdownRendering),
  chat('chat.latex', 'Render LaTeX.', settings => settings.enableLaTeXRendering),
  chat('chat.mermaid', 'Render Mermaid diagrams.', settings => settings.enableMermaidRendering),
  chat('chat.auto-generate-title', 'Automatically name new chats.', settings => settings.autoGenerateTitle),
  chat('chat.auto-compaction', 'Automatically compact long contexts.', settings => settings.autoCompaction),
  general('app.auto-launch', 'Launch Parlane at system startup.', ({ autoLaunch }) => autoLaunch),
  general('app.auto-update', 'Automatically check for stable updates.', ({ autoUpdate }) => autoUpdate),
  general('app.beta-update', 'Include beta updates.', ({ betaUpdate }) => betaUpdate),
  chat('chat.message-layout', 'Message layout style.', ({ messageLayout }) => messageLayout),
  chat('chat.compaction-threshold', 'Context compaction threshold.', settings => settings.compactionThreshold),
  general('app.startup-page', 'Page shown at startup.', ({ startupPage = 'home' }) => startupPage),
]

const describe = ({ key, description, page, read }: ReadableSetting) => ({
  key,
  value: read(rendererApplication.settings.getSettings()),
  description,
  location: `Settings > ${page}`,
})

export const settingsCommands: DomainCommands = {
  'settings list': () => ({
    readOnly: true,
    changeGuidance: 'Guide the user to the listed Parlane Settings page to make changes manually.',
    settings: readableSettings.map(describe),
  }),

  'settings get'(parsed) {
    const key = requirePositional(parsed, 'Missing setting key.')
    const setting = readableSettings.find(candidate => candidate.key === key)
    if (!setting) throw new ParlaneCliUsageError(`Unknown or protected setting: ${key}`)
    return {
      readOnly: true,
      ...describe(setting),
      changeGuidance: `Open Parlane Settings > ${setting.page} and ask the user to change this setting manually.`,
    }
  },
}
