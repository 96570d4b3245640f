// The models that documents need. They bring the packages of all providers, so they are loaded when one is asked.
import type { EmbeddingModelV4 } from '@ai-sdk/provider'
import { toRagModelString } from '../../../shared/knowledge-base/model-strings'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import { getSettings } from '../../store/settings'
import type { RerankProvider } from '../retrieval/rerank-clients'

const load = () => import('./retrieval-models')

/** The names of the models that people have chosen for all documents. */
export function getChosenModels(): { embedding?: string; rerank?: string } {
  const { defaultEmbeddingModel, defaultRerankModel } = getSettings()
  return { embedding: toRagModelString(defaultEmbeddingModel), rerank: toRagModelString(defaultRerankModel) }
}

export const loadEmbeddingModel = async (name: string): Promise<EmbeddingModelV4> =>
  (await load()).createEmbeddingProviderFromModelString(name)

export const loadRerankModel = async (name: string): Promise<RerankProvider> =>
  (await load()).createRerankProviderFromModelString(name)

export const loadVisionModel = async (name: string): Promise<ModelObject> => (await load()).createVisionModel(name)

/** Why a model failed, as people may read it. */
export const describeModelFailure = async (error: unknown): Promise<string> => (await load()).describeFailure(error)
