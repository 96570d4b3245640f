// The models of a knowledge base. What people change about them holds from the next question on.
import type { EmbeddingModelV3 } from '@ai-sdk/provider'
import { parseKnowledgeBaseModelString, toRagModelString } from '../../../shared/knowledge-base/model-strings'
import type { KnowledgeBase } from '../../../shared/knowledge-base/requests'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import { getSettings } from '../../store/settings'
import type { RerankProvider } from '../retrieval/rerank-clients'

/** Brings the packages of all providers, so it waits until a model is needed. */
const loadModels = () => import('../models/retrieval-models')

export async function getEmbeddingProvider({ embeddingModel }: KnowledgeBase): Promise<EmbeddingModelV3> {
  const modelString = embeddingModel || toRagModelString(getSettings().defaultEmbeddingModel)
  if (!modelString) throw new Error('embeddingModel not set')
  return (await loadModels()).createEmbeddingProviderFromModelString(modelString)
}

export async function getVisionProvider({ visionModel }: KnowledgeBase): Promise<ModelObject | undefined> {
  if (!visionModel) return undefined
  const names = parseKnowledgeBaseModelString(visionModel)
  if (!names) throw new Error(`Invalid vision model format: ${visionModel}`)
  const { createModel, getMergedSettings } = await import('../models/create-model')
  return createModel(getMergedSettings(names.providerId, names.modelId))
}

export async function getRerankProvider({ rerankModel }: KnowledgeBase): Promise<RerankProvider | undefined> {
  const modelString = rerankModel || toRagModelString(getSettings().defaultRerankModel)
  return modelString ? (await loadModels()).createRerankProviderFromModelString(modelString) : undefined
}
