/*
 * Defines xAI from one model array, which gives both the curated ids and the default list.
 */
import { addresses } from '../../addresses'
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

const models = [
  chatModel('grok-4.6', ['vision', 'tool_use', 'reasoning'], 500_000),
  chatModel('grok-4.3', ['vision', 'tool_use', 'reasoning'], 1_000_000),
  chatModel('grok-4-1-fast', ['vision', 'tool_use', 'reasoning'], 2_000_000),
  chatModel('grok-4-fast', ['vision', 'tool_use', 'reasoning'], 2_000_000),
  chatModel('grok-4', ['vision', 'tool_use', 'reasoning'], 256_000),
  chatModel('grok-build-0.1', ['vision', 'tool_use', 'reasoning'], 256_000),
]

/**
 * The id is `xAI`, but the catalogue key is `xai`. Registry lookups are case-sensitive, so
 * `getProviderDefinition('xai')` finds nothing; the two spellings can't be exchanged.
 */
export const xai = {
  id: 'xAI',
  name: 'xAI',
  type: 'openai',
  label: 'xAI API',
  modelsDevProviderId: 'xai',
  curatedModelIds: models.map(({ modelId }) => modelId),
  urls: { website: 'https://x.ai' },
  defaultSettings: { apiHost: addresses.xaiApiOrigin, models },
} satisfies BuiltInProvider
