/*
 * Describes Tencent Hunyuan with chat models and one embedding model, and links to its page for
 * API keys.
 */
import { addresses } from '../../addresses'
import { chatModel, embeddingModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * Limits vary widely, so copy an entry with care: `hunyuan-lite` takes 256_000 tokens of context,
 * `hunyuan-translation` 4096. The role and translation models have empty capability lists, so they
 * claim neither tools nor vision nor reasoning.
 */
const models = [
  chatModel('hunyuan-turbos-latest', ['tool_use', 'reasoning'], 256_000, 32_000, 'Hunyuan TurboS Latest'),
  chatModel('hunyuan-a13b', ['tool_use', 'reasoning'], 224_000, 32_000, 'Hunyuan A13B'),
  chatModel('hunyuan-vision-1.5-instruct', ['vision', 'tool_use'], 24_000, 16_000, 'Hunyuan Vision 1.5 Instruct'),
  chatModel('hunyuan-t1-vision-20250916', ['vision', 'reasoning', 'tool_use'], 28_000, 20_000, 'Hunyuan T1 Vision'),
  chatModel('hunyuan-lite', ['tool_use'], 256_000, 4096, 'Hunyuan Lite'),
  chatModel('hunyuan-role-latest', [], 28_000, 4096, 'Hunyuan Role Latest'),
  chatModel('hunyuan-translation', [], 4096, 4096, 'Hunyuan Translation'),
  embeddingModel('hunyuan-embedding'),
]

export const tencentHunyuan = {
  id: 'tencent-hunyuan',
  name: 'Tencent Hunyuan',
  type: 'openai',
  urls: {
    website: 'https://hunyuan.tencent.com',
    apiKey: 'https://console.cloud.tencent.com/hunyuan/api-key',
    docs: 'https://cloud.tencent.com/document/product/1729',
  },
  defaultSettings: { apiHost: `${addresses.hunyuanApiOrigin}/v1`, models },
} satisfies BuiltInProvider
