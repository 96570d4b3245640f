// Models that find texts by their meaning: which ones people have chosen, and how they are called.
import type { EmbeddingModelV3 } from '@ai-sdk/provider'
import { getProviderSettings } from '../../shared/models/get-model'
import type { Settings } from '../../shared/settings/settings'
import { createRerankClient, type RerankProvider } from '../retrieval/rerank-clients'
import { getSettings } from '../store/settings'
import { createModel, getMergedSettings } from './create-model'

/** A model in one text: provider and model with a colon between them. Models may hold further colons. */
export function parseKnowledgeBaseModelString(text: string): { providerId: string; modelId: string } | null {
  const [, providerId, modelId] = /^([^:]+):(.+)$/s.exec(text) ?? []
  return providerId && modelId ? { providerId, modelId } : null
}

export function toRagModelString(model: Settings['defaultEmbeddingModel']): string | undefined {
  return model?.provider && model.model ? `${model.provider}:${model.model}` : undefined
}

export async function createEmbeddingProviderFromModelString(text: string): Promise<EmbeddingModelV3> {
  const names = parseKnowledgeBaseModelString(text)
  if (!names) throw new Error(`Invalid embedding model format: ${text}`)
  const model = await createModel(getMergedSettings(names.providerId, names.modelId))
  const embeddingModel = model.getTextEmbeddingModel({})
  if (!embeddingModel) throw new Error(`Model ${model.modelId} does not support text embeddings`)
  return embeddingModel
}

export function createRerankProviderFromModelString(text: string): RerankProvider {
  const names = parseKnowledgeBaseModelString(text)
  if (!names) throw new Error(`Invalid rerank model format: ${text}`)
  const { providerId, modelId } = names
  const { providerSetting, formattedApiHost } = getProviderSettings(
    getMergedSettings(providerId, modelId),
    getSettings(),
  )
  if (!providerSetting.apiKey) throw new Error(`Missing token for rerank provider: ${providerId}`)
  return { client: createRerankClient(formattedApiHost, providerSetting.apiKey), modelId }
}
