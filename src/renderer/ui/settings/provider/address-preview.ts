// Tells people where a chat's requests will go while they type the address of a service.
import {
  type ApiEndpoint,
  getAzureModelHost,
  normalizeAzureEndpoint,
  normalizeClaudeHost,
  normalizeGeminiHost,
  normalizeOpenAIApiHostAndPath,
  normalizeOpenAIResponsesHostAndPath,
} from '../../../../shared/models/wire/api-hosts'
import type {
  ModelProviderType,
  ProviderBaseInfo,
  ProviderSettings,
} from '../../../../shared/providers/provider-records'

type Normalize = (settings: { apiHost: string; apiPath?: string }) => ApiEndpoint

const asGiven =
  (apiPath: string): Normalize =>
  ({ apiHost }) => ({ apiHost: apiHost.trim().replace(/\/$/, ''), apiPath })

const BY_TYPE: Readonly<Record<ModelProviderType, Normalize>> = {
  openai: settings => normalizeOpenAIApiHostAndPath(settings),
  'openai-responses': normalizeOpenAIResponsesHostAndPath,
  claude: ({ apiHost }) => normalizeClaudeHost(apiHost),
  gemini: ({ apiHost }) => normalizeGeminiHost(apiHost),
  'parlane-ai': asGiven(''),
}

/** Those that have a version in their address get it when people leave it out. */
const openAIHost: Normalize = ({ apiHost }) => normalizeOpenAIApiHostAndPath({ apiHost })
const openAIChat: Normalize = ({ apiHost }) => normalizeOpenAIApiHostAndPath({ apiHost, apiPath: '/chat/completions' })

/** The built-in providers whose host people may change, and what becomes of it. */
const BUILTIN_API_HOST_PROVIDERS: Readonly<Record<string, Normalize>> = {
  openai: openAIHost,
  'openai-responses': BY_TYPE['openai-responses'],
  claude: BY_TYPE.claude,
  gemini: BY_TYPE.gemini,
  qwen: openAIChat,
  'qwen-portal': openAIChat,
  minimax: openAIChat,
  'minimax-cn': openAIChat,
  moonshot: openAIChat,
  'moonshot-cn': openAIChat,
  ollama: openAIHost,
  'lm-studio': openAIHost,
  'vercel-ai-gateway': asGiven('/language-model'),
  // The path differs from model to model.
  'opencode-go': asGiven(''),
  'opencode-zen': asGiven(''),
  'tencent-hunyuan': openAIChat,
  'xiaomi-mimo': openAIChat,
  longcat: openAIChat,
  'zhipu-glm-coding-plan': openAIChat,
}

export const hasOwnHost = ({ id, isCustom }: ProviderBaseInfo) =>
  isCustom || Object.hasOwn(BUILTIN_API_HOST_PROVIDERS, id)

/** The address of a chat's requests with the settings as they are. */
export function previewAddress(provider: ProviderBaseInfo, settings: ProviderSettings | undefined): ApiEndpoint {
  const { id, type, isCustom, defaultSettings } = provider
  if (id === 'azure') {
    const { endpoint, apiPath } = normalizeAzureEndpoint(settings?.endpoint || defaultSettings?.endpoint || '')
    return { apiHost: getAzureModelHost(endpoint, settings?.apiVersion ?? '', 'model'), apiPath }
  }
  const normalize = (!isCustom && BUILTIN_API_HOST_PROVIDERS[id]) || BY_TYPE[type]
  return normalize({
    apiHost: settings?.apiHost || defaultSettings?.apiHost || '',
    apiPath: settings?.apiPath || defaultSettings?.apiPath,
  })
}
