/*
 * Defines VolcEngine with chat and embedding models in one default list. There are no curated ids,
 * so `listShippedModels` finds these models through `defaultSettings.models` alone.
 */
import { addresses } from '../../addresses'
import { chatModel, embeddingModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * The first entry leaves both sizes undefined, and the others that give a number give the context
 * window only. Embedding entries carry a type but no capabilities.
 */
const models = [
  chatModel('doubao-seed-2-1-pro-260628', ['vision', 'tool_use', 'reasoning']),
  chatModel('doubao-seed-evolving', ['tool_use', 'reasoning'], 1_000_000),
  chatModel('deepseek-v3-250324', ['tool_use', 'reasoning'], 64_000),
  chatModel('deepseek-r1-250528', ['tool_use', 'reasoning'], 16_384),
  chatModel('doubao-1-5-thinking-pro-250415', ['reasoning'], 128_000),
  chatModel('doubao-1.5-vision-pro-250328', ['vision'], 128_000),
  embeddingModel('doubao-embedding-vision-251215'),
  embeddingModel('doubao-embedding-text-240715'),
]

/**
 * The path holds the version, so the host must stay a bare origin.
 */
export const volcengine = {
  id: 'volcengine',
  name: 'VolcEngine',
  type: 'openai',
  label: 'VolcEngine API',
  urls: { website: 'https://www.volcengine.com/product/ark' },
  defaultSettings: { apiHost: addresses.volcengineApiOrigin, apiPath: '/api/v3/chat/completions', models },
} satisfies BuiltInProvider
