// Orvenna's model service: the provider that a fresh installation starts with.
import { addresses } from '../addresses'
import type { CustomProviderBaseInfo, ModelCapability, ProviderModelInfo, ProviderSettings } from './provider-records'
import { ModelProviderType } from './provider-records'

export const ORVENNA_PROVIDER_ID = 'orvenna'

export const ORVENNA_MODELS = [
  chatModel('claude-fable-5-1', 'Claude Fable 5.1', ['tool_use', 'vision']),
  chatModel('gpt-6-astra', 'GPT-6 Astra', ['tool_use', 'vision']),
  chatModel('claude-opus-5', 'Claude Opus 5', ['tool_use', 'vision']),
  chatModel('gpt-6.1-sol', 'GPT-6.1 Sol', ['tool_use', 'vision']),
  chatModel('claude-sonnet-5-5', 'Claude Sonnet 5.5', ['tool_use', 'vision']),
  chatModel('gemini-3.1-pro-preview', 'Gemini 3.1 Pro (Preview)', ['tool_use', 'vision']),
  chatModel('deepseek-v4.1-flash', 'DeepSeek V4.1 Flash', ['tool_use']),
  chatModel('mimo-v2.5', 'MiMo V2.5', ['tool_use']),
  chatModel('gpt-6-luna', 'GPT-6 Luna', ['tool_use', 'vision']),
  chatModel('qwen3.8-flash', 'Qwen3.8 Flash', ['tool_use']),
]

/**
 * Host and path are the program's own. Stored settings may name others, from an imported backup for example, and
 * would then send the user's key there: whoever saves or uses this provider takes both from here.
 */
export const ORVENNA_PROVIDER_SETTINGS = {
  apiHost: `${addresses.orvennaOrigin}/v1`,
  apiPath: '/chat/completions',
  apiKey: '',
  models: ORVENNA_MODELS,
} satisfies ProviderSettings

export const ORVENNA_PROVIDER: CustomProviderBaseInfo = {
  id: ORVENNA_PROVIDER_ID,
  name: 'ORVENNA',
  type: ModelProviderType.OpenAI,
  isCustom: true,
  urls: {
    website: addresses.orvennaSite,
    apiKey: `${addresses.orvennaSite}/sign-in`,
    docs: addresses.orvennaSite,
  },
  defaultSettings: ORVENNA_PROVIDER_SETTINGS,
}

function chatModel(modelId: string, nickname: string, capabilities: ModelCapability[]): ProviderModelInfo {
  return { modelId, type: 'chat', nickname, capabilities }
}
