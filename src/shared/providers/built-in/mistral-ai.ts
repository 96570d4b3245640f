/*
 * Describes the Mistral API with chat models and one embedding model.
 */
import { addresses } from '../../addresses'
import { chatModel, embeddingModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * `undefined` holds the place of the output limit so that the name can follow as the fifth
 * argument. The empty list for `codestral-latest` claims no vision, tools or reasoning.
 */
const models = [
  chatModel('mistral-medium-3-5', ['vision', 'tool_use', 'reasoning'], 256_000, undefined, 'Mistral Medium 3.5'),
  chatModel('mistral-small-2603', ['vision', 'tool_use', 'reasoning'], 256_000, undefined, 'Mistral Small 4'),
  chatModel('mistral-large-2512', ['vision', 'tool_use'], 256_000, undefined, 'Mistral Large 3'),
  chatModel('pixtral-large-latest', ['vision', 'tool_use'], 128_000),
  chatModel('codestral-latest', [], 32_000),
  embeddingModel('mistral-embed'),
]

/**
 * The curated ids are taken from the whole list, so `mistral-embed` is among them.
 */
export const mistralAI = {
  id: 'mistral-ai',
  name: 'Mistral AI',
  type: 'openai',
  label: 'MistralAI',
  modelsDevProviderId: 'mistral',
  curatedModelIds: models.map(({ modelId }) => modelId),
  urls: { website: 'https://mistral.ai' },
  defaultSettings: { apiHost: `${addresses.mistralApiOrigin}/v1`, models },
} satisfies BuiltInProvider
