/*
 * Describes SiliconFlow, which serves models of several makers, for chat, embedding and reranking.
 * One list holds the defaults, and a second, short one names those to be kept out of the curated
 * ids.
 */
import { addresses } from '../../addresses'
import { chatModel, embeddingModel, rerankModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * These ids are compared whole and with their case, so a misspelt one excludes nothing and raises
 * no error. `Pro/BAAI/bge-m3` stands here, but `BAAI/bge-m3` remains curated because the prefix
 * makes it another id.
 */
const UNCURATED = [
  'Pro/deepseek-ai/DeepSeek-R1',
  'Qwen/Qwen3-VL-30B-A3B-Instruct',
  'BAAI/bge-large-zh-v1.5',
  'Pro/BAAI/bge-m3',
]

const models = [
  chatModel('deepseek-ai/DeepSeek-V4-Pro', ['tool_use', 'reasoning'], 1_000_000),
  chatModel('deepseek-ai/DeepSeek-V4-Flash', ['tool_use', 'reasoning'], 1_000_000),
  chatModel('moonshotai/Kimi-K2.7-Code', ['vision', 'tool_use', 'reasoning'], 256_000),
  chatModel('zai-org/GLM-5.2', ['tool_use', 'reasoning'], 1_000_000),
  chatModel('Qwen/Qwen3.6-27B', ['vision', 'tool_use', 'reasoning'], 262_144),
  chatModel('Qwen/Qwen3.6-35B-A3B', ['vision', 'tool_use', 'reasoning'], 262_144),
  chatModel('deepseek-ai/DeepSeek-V3.2', ['tool_use', 'reasoning'], 160_000),
  chatModel('deepseek-ai/DeepSeek-R1', ['tool_use', 'reasoning'], 64_000),
  chatModel('Pro/deepseek-ai/DeepSeek-R1', ['tool_use', 'reasoning'], 64_000),
  chatModel('moonshotai/Kimi-K2.6', ['vision', 'tool_use', 'reasoning'], 256_000),
  chatModel('zai-org/GLM-5.1', ['tool_use', 'reasoning'], 200_000),
  chatModel('zai-org/GLM-5V-Turbo', ['vision', 'tool_use', 'reasoning'], 64_000),
  chatModel('Qwen/Qwen3-32B', ['tool_use'], 128_000),
  chatModel('Qwen/Qwen3-VL-30B-A3B-Instruct', ['vision', 'tool_use'], 128_000),
  embeddingModel('BAAI/bge-m3'),
  embeddingModel('BAAI/bge-large-zh-v1.5'),
  embeddingModel('Pro/BAAI/bge-m3'),
  rerankModel('BAAI/bge-reranker-v2-m3'),
]

/**
 * Of the eighteen default models, the four named in `UNCURATED` are dropped, which leaves fourteen
 * curated ids in the order of the list.
 */
export const siliconflow = {
  id: 'siliconflow',
  name: 'SiliconFlow',
  type: 'openai',
  label: 'SiliconFlow API',
  modelsDevProviderId: 'siliconflow',
  curatedModelIds: models.map(({ modelId }) => modelId).filter(modelId => !UNCURATED.includes(modelId)),
  urls: { website: 'https://siliconflow.cn' },
  defaultSettings: { apiHost: addresses.siliconflowApiOrigin, models },
} satisfies BuiltInProvider
