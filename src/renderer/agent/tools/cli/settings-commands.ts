import { type Settings, Theme } from '../../../../shared/settings/settings'
import { rendererApplication } from '../../../platform/application'
import { type DomainCommands, ParlaneCliUsageError, requirePositional } from './command-line'

interface ReadableSetting {
  key: string
  description: string
  read: (settings: Settings) => unknown
  /** Where people change it, if anywhere. */
  location?: string
}

const setting = (
  key: string,
  description: string,
  read: ReadableSetting['read'],
  location?: string,
): ReadableSetting => ({ key, description, read, location })

const GENERAL = 'Settings > General Settings'
const OF_CHAT = 'Conversation Settings (of one chat)'
const TOKENS_OF_CHAT = 'Estimated Token Usage (of one chat)'

const THEME_NAMES = { [Theme.Dark]: 'dark', [Theme.Light]: 'light', [Theme.System]: 'system' }

/** Only what stands here can be read: everything else may hold a key, or what nobody wants to tell a model. */
const readableSettings: readonly ReadableSetting[] = [
  setting('appearance.theme', 'App color theme.', ({ theme }) => THEME_NAMES[theme], GENERAL),
  setting('appearance.language', 'App display language.', ({ language }) => language, GENERAL),
  setting('appearance.font-size', 'Base UI font size.', ({ fontSize }) => fontSize),
  setting('appearance.spell-check', 'Enable spell checking.', ({ spellCheck }) => Boolean(spellCheck)),
  setting('chat.stream', 'Stream model responses.', ({ stream }) => stream !== false, OF_CHAT),
  setting('chat.temperature', 'Default model temperature.', ({ temperature = 0.7 }) => temperature, OF_CHAT),
  setting(
    'chat.max-context-messages',
    'Default maximum context message count.',
    ({ maxContextMessageCount = Number.MAX_SAFE_INTEGER }) => maxContextMessageCount,
    OF_CHAT,
  ),
  setting('chat.show-word-count', 'Show message word counts.', ({ showWordCount }) => showWordCount),
  setting('chat.show-token-count', 'Show estimated message token counts.', ({ showTokenCount }) => showTokenCount),
  setting('chat.show-token-used', 'Show model token usage.', ({ showTokenUsed }) => showTokenUsed),
  setting('chat.show-model-name', 'Show model names on messages.', ({ showModelName }) => showModelName),
  setting(
    'chat.show-message-timestamp',
    'Show message timestamps.',
    ({ showMessageTimestamp }) => showMessageTimestamp,
  ),
  setting('chat.show-avatar', 'Show chat avatars.', ({ showAvatar }) => showAvatar),
  setting('chat.markdown', 'Render Markdown.', settings => settings.enableMarkdownRendering),
  setting('chat.latex', 'Render LaTeX.', settings => settings.enableLaTeXRendering),
  setting('chat.mermaid', 'Render Mermaid diagrams.', settings => settings.enableMermaidRendering),
  setting('chat.auto-generate-title', 'Automatically name new chats.', settings => settings.autoGenerateTitle),
  setting(
    'chat.auto-compaction',
    'Automatically compact long contexts.',
    settings => settings.autoCompaction,
    TOKENS_OF_CHAT,
  ),
  setting('app.auto-launch', 'Launch Parlane at system startup.', ({ autoLaunch }) => autoLaunch),
  setting('app.auto-update', 'Automatically check for stable updates.', ({ autoUpdate }) => autoUpdate),
  setting('app.beta-update', 'Include beta updates.', ({ betaUpdate }) => betaUpdate),
  setting('chat.message-layout', 'Message layout style.', ({ messageLayout }) => messageLayout),
  setting('chat.compaction-threshold', 'Context compaction threshold.', settings => settings.compactionThreshold),
  setting('app.startup-page', 'Page shown at startup.', ({ startupPage = 'home' }) => startupPage),
]

const describe = ({ key, description, read, location }: ReadableSetting) => ({
  key,
  value: read(rendererApplication.settings.getSettings()),
  description,
  location,
})

export const settingsCommands: DomainCommands = {
  'settings list': () => ({
    readOnly: true,
    changeGuidance:
      "Guide the user to the listed location to make changes manually. Without one this version can't change the setting.",
    settings: readableSettings.map(describe),
  }),

  'settings get'(parsed) {
    const key = requirePositional(parsed, 'Missing setting key.')
    const found = readableSettings.find(candidate => candidate.key === key)
    if (!found) throw new ParlaneCliUsageError(`Unknown or protected setting: ${key}`)
    return {
      readOnly: true,
      ...describe(found),
      changeGuidance: found.location
        ? `Open Parlane ${found.location} and ask the user to change this setting manually.`
        : "This version of Parlane can't change this setting.",
    }
  },
}
