/*
 * Describes the OpenAI API and its starting chat and embedding models. The list feeds the curated
 * ids and the defaults here, and the Responses provider picks its own models out of those
 * defaults.
 */
import { addresses } from '../../addresses'
import { chatModel, embeddingModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * Removing or renaming an entry also affects the Responses provider, which matches by exact id:
 * without `o3-pro` here, that provider would lose its default entry for it as well.
 */
const models = [
  chatModel('gpt-5.6-sol', ['vision', 'tool_use', 'reasoning'], 1_050_000, 128_000),
  chatModel('gpt-5.6-terra', ['vision', 'tool_use', 'reasoning'], 1_050_000, 128_000),
  chatModel('gpt-5.6-luna', ['vision', 'tool_use', 'reasoning'], 1_050_000, 128_000),
  chatModel('gpt-5.4', ['vision', 'tool_use', 'reasoning'], 1_050_000, 128_000),
  chatModel('gpt-5.4-mini', ['vision', 'tool_use', 'reasoning'], 400_000, 128_000),
  chatModel('gpt-5.4-nano', ['vision', 'tool_use', 'reasoning'], 400_000, 128_000),
  chatModel('gpt-5.2', ['vision', 'tool_use', 'reasoning'], 400_000, 128_000),
  chatModel('gpt-5.2-pro', ['vision', 'tool_use', 'reasoning'], 400_000, 128_000),
  chatModel('o4-mini', ['vision', 'tool_use', 'reasoning'], 200_000, 100_000),
  chatModel('o3-pro', ['vision', 'tool_use', 'reasoning'], 200_000, 100_000),
  chatModel('o3-mini', ['vision', 'tool_use', 'reasoning'], 200_000, 100_000),
  chatModel('gpt-4.1', ['vision', 'tool_use'], 1_047_576, 32_768),
  chatModel('gpt-4.1-mini', ['vision', 'tool_use'], 1_047_576, 32_768),
  chatModel('gpt-4o', ['vision', 'tool_use'], 128_000, 16_384),
  chatModel('gpt-4o-mini', ['vision', 'tool_use'], 128_000, 16_384),
  embeddingModel('text-embedding-3-small'),
  embeddingModel('text-embedding-3-large'),
]

export const openai = {
  id: 'openai',
  name: 'OpenAI',
  type: 'openai',
  label: 'OpenAI API',
  // The model id is ignored, so a picture session gets the same fixed name whichever model is
  // chosen; other session types get undefined.
  getDisplayName: (_modelId, _settings, sessionType) =>
    sessionType === 'picture' ? 'OpenAI API (DALL-E-3)' : undefined,
  modelsDevProviderId: 'openai',
  curatedModelIds: models.map(({ modelId }) => modelId),
  urls: { website: 'https://openai.com' },
  defaultSettings: { apiHost: addresses.openaiApiOrigin, models },
} satisfies BuiltInProvider
