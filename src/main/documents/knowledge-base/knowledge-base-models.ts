// The models of a knowledge base. What people change about them holds from the next question on.
import type { EmbeddingModelV4 } from '@ai-sdk/provider'
import type { KnowledgeBase } from '../../../shared/knowledge-base/requests'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import { getChosenModels, loadEmbeddingModel, loadRerankModel, loadVisionModel } from '../models/load-models'
import type { RerankProvider } from '../retrieval/rerank-clients'

/**
 * The base's own model comes first, then the generally chosen one. With neither it fails, as there
 * is no way to embed without a model.
 */
export async function getEmbeddingProvider({ embeddingModel }: KnowledgeBase): Promise<EmbeddingModelV4> {
  const name = embeddingModel || getChosenModels().embedding
  if (!name) throw new Error('embeddingModel not set')
  return loadEmbeddingModel(name)
}

/**
 * Has no fallback to a generally chosen model: null or an empty name gives undefined.
 */
export async function getVisionProvider({ visionModel }: KnowledgeBase): Promise<ModelObject | undefined> {
  return visionModel ? loadVisionModel(visionModel) : undefined
}

/**
 * Falls back like the embedding model, but here having neither is allowed and gives undefined.
 */
export async function getRerankProvider({ rerankModel }: KnowledgeBase): Promise<RerankProvider | undefined> {
  const name = rerankModel || getChosenModels().rerank
  return name ? loadRerankModel(name) : undefined
}
