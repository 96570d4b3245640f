/*
 * Describes the Gemini API and its starting models. Two local helpers build the entries: one fixes
 * the capabilities and limits that the chat models share, the other takes them from the caller,
 * since the picture models differ in both. The curated ids come from the finished list, so picture
 * models are among them.
 */
import { addresses } from '../../addresses'
import type { BuiltInProvider } from '../provider-definition'
import type { ModelCapability, ProviderModelInfo } from '../provider-records'

const models = [
  chatModel('gemini-3.7-flash'),
  chatModel('gemini-3.6-flash'),
  chatModel('gemini-3.5-flash'),
  chatModel('gemini-3.5-flash-lite'),
  chatModel('gemini-3.1-pro-preview'),
  chatModel('gemini-3.1-flash-lite'),
  chatModel('gemini-3-flash-preview'),
  paintingModel('gemini-3-pro-image', ['vision', 'reasoning'], 65_536, 32_768),
  paintingModel('gemini-3.1-flash-image', ['vision', 'reasoning'], 131_072, 32_768),
  chatModel('gemini-2.5-flash'),
  chatModel('gemini-2.5-flash-lite'),
  chatModel('gemini-2.5-pro'),
  paintingModel('gemini-2.5-flash-image', ['vision'], 32_768, 8192),
]

export const gemini = {
  id: 'gemini',
  name: 'Gemini',
  type: 'gemini',
  label: 'Gemini API',
  modelsDevProviderId: 'google',
  curatedModelIds: models.map(({ modelId }) => modelId),
  urls: { website: 'https://ai.google.dev' },
  defaultSettings: { apiHost: addresses.geminiApiOrigin, models },
} satisfies BuiltInProvider

/**
 * A model with other limits doesn't fit this helper, which gives 1_048_576 and 65_536 to whatever
 * id it gets.
 */
function chatModel(modelId: string): ProviderModelInfo {
  return { modelId, capabilities: ['vision', 'tool_use', 'reasoning'], contextWindow: 1_048_576, maxOutput: 65_536 }
}

/** Those that answer with pictures use no tools. */
function paintingModel(
  modelId: string,
  capabilities: ModelCapability[],
  contextWindow: number,
  maxOutput: number,
): ProviderModelInfo {
  return { modelId, capabilities, contextWindow, maxOutput }
}
