// The models that index and search long files.
import type { EmbeddingModelV3 } from '@ai-sdk/provider'
import { getLogger } from '../logging/logger'
import {
  createEmbeddingProviderFromModelString,
  createRerankProviderFromModelString,
  toRagModelString,
} from '../models/retrieval-models'
import type { RerankProvider } from '../retrieval/rerank-clients'
import { getSettings } from '../store/settings'

const log = getLogger('session-attachment-rag:model-providers')

/** With it a file is indexed; its questions are asked of the same one later. */
export interface EmbeddingResolution {
  provider: EmbeddingModelV3
  modelString: string
}

/** The one that people have chosen for new files. */
export function getSessionAttachmentEmbeddingModelString(): string | undefined {
  return toRagModelString(getSettings().defaultEmbeddingModel)
}

export async function getSessionAttachmentEmbeddingProvider(
  modelString = getSessionAttachmentEmbeddingModelString(),
): Promise<EmbeddingResolution> {
  if (!modelString) throw new Error('session attachment embedding model not set')
  try {
    return { provider: await createEmbeddingProviderFromModelString(modelString), modelString }
  } catch (error) {
    log.error(`[MODEL] Failed to resolve session attachment embedding provider: ${modelString}`, error)
    throw error
  }
}

export async function getSessionAttachmentRerankProvider(modelString: string): Promise<RerankProvider> {
  try {
    return createRerankProviderFromModelString(modelString)
  } catch (error) {
    log.error(`[MODEL] Failed to resolve session attachment rerank provider: ${modelString}`, error)
    throw error
  }
}
