// The models that index and search long files.
import type { EmbeddingModelV3 } from '@ai-sdk/provider'
import { toRagModelString } from '../../../shared/knowledge-base/model-strings'
import { getLogger } from '../../logging/logger'
import { getSettings } from '../../store/settings'
import type { RerankProvider } from '../retrieval/rerank-clients'

/** Brings the packages of all providers, so it waits until a model is needed. */
const loadModels = () => import('../models/retrieval-models')

const log = getLogger('session-attachment-rag:model-providers')

/** With it a file is indexed; its questions are asked of the same one later. */
export interface EmbeddingResolution {
  provider: EmbeddingModelV3
  modelString: string
}

/** Where people have chosen none, and have the key of the hosted service. */
const HOSTED_EMBEDDING_MODEL = 'parlane-ai:text-embedding-3-small'

/** The one for new files. */
export function getSessionAttachmentEmbeddingModelString(): string | undefined {
  const { defaultEmbeddingModel, serviceKey } = getSettings()
  return toRagModelString(defaultEmbeddingModel) ?? (serviceKey ? HOSTED_EMBEDDING_MODEL : undefined)
}

export async function getSessionAttachmentEmbeddingProvider(
  modelString = getSessionAttachmentEmbeddingModelString(),
): Promise<EmbeddingResolution> {
  if (!modelString) throw new Error('session attachment embedding model not set')
  try {
    const { createEmbeddingProviderFromModelString } = await loadModels()
    return { provider: await createEmbeddingProviderFromModelString(modelString), modelString }
  } catch (error) {
    log.error(`[MODEL] Failed to resolve session attachment embedding provider: ${modelString}`, error)
    throw error
  }
}

export async function getSessionAttachmentRerankProvider(modelString: string): Promise<RerankProvider> {
  try {
    const { createRerankProviderFromModelString } = await loadModels()
    return createRerankProviderFromModelString(modelString)
  } catch (error) {
    log.error(`[MODEL] Failed to resolve session attachment rerank provider: ${modelString}`, error)
    throw error
  }
}

/** What the page shows of a failure. */
export async function describeIndexingFailure(error: unknown): Promise<string> {
  const { describeFailure } = await loadModels()
  return describeFailure(error)
}
