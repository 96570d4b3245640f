/*
 * Describes the DeepSeek API with two models that share their limits. The curated ids are read
 * from the same list, and the defaults name no `apiHost`.
 */
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

const models = [
  chatModel('deepseek-v4-flash', ['tool_use', 'reasoning'], 1_000_000, 384_000, 'DeepSeek V4 Flash'),
  chatModel('deepseek-v4-pro', ['tool_use', 'reasoning'], 1_000_000, 384_000, 'DeepSeek V4 Pro'),
]

export const deepseek = {
  id: 'deepseek',
  name: 'DeepSeek',
  type: 'openai',
  label: 'DeepSeek API',
  modelsDevProviderId: 'deepseek',
  curatedModelIds: models.map(({ modelId }) => modelId),
  urls: { website: 'https://www.deepseek.com' },
  defaultSettings: { models },
} satisfies BuiltInProvider
