/*
 * Describes the Qwen API with chat, rerank and embedding models in one list.
 */
import { addresses } from '../../addresses'
import { chatModel, embeddingModel, rerankModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

const models = [
  chatModel('qwen3.7-max', ['tool_use', 'reasoning'], 1_000_000, 65_536),
  chatModel('qwen3.7-plus', ['vision', 'tool_use', 'reasoning'], 1_000_000, 65_536),
  chatModel('qwen3.6-plus', ['tool_use']),
  chatModel('qwen3.6-flash', ['tool_use']),
  chatModel('qwen3-coder-plus', ['tool_use']),
  chatModel('qwen3-vl-plus', ['vision', 'tool_use']),
  rerankModel('qwen3-rerank'),
  rerankModel('qwen3.7-text-rerank'),
  rerankModel('qwen3-vl-rerank'),
  embeddingModel('text-embedding-v4'),
  embeddingModel('qwen3.7-text-embedding'),
]

/**
 * The filter leaves out two of the eleven models, so nine are curated, while the defaults still
 * offer all eleven. A model added to the list becomes curated unless its id is excluded here too.
 * The host uses the `compatible-mode` path, which speaks the OpenAI format that `type` names.
 */
export const qwen = {
  id: 'qwen',
  name: 'Qwen',
  type: 'openai',
  modelsDevProviderId: 'alibaba',
  curatedModelIds: models
    .map(({ modelId }) => modelId)
    .filter(modelId => modelId !== 'qwen3-vl-rerank' && modelId !== 'qwen3.7-text-embedding'),
  urls: { website: 'https://qwen.ai', docs: 'https://help.aliyun.com/zh/model-studio/' },
  defaultSettings: { apiHost: `${addresses.qwenApiOrigin}/compatible-mode/v1`, models },
} satisfies BuiltInProvider
