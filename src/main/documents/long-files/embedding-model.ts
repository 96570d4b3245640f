// The models that index long files.
import type { EmbeddingModelV4 } from '@ai-sdk/provider'
import { getSettings } from '../../store/settings'
import { getChosenModels, loadEmbeddingModel } from '../models/load-models'

/** With it a file is indexed; its questions are asked of the same one later. */
export interface EmbeddingResolution {
  provider: EmbeddingModelV4
  modelString: string
}

/** Where people have chosen none, and have the key of the hosted service. */
const HOSTED_EMBEDDING_MODEL = 'parlane-ai:text-embedding-3-small'

/** The one for new files. */
export function getSessionAttachmentEmbeddingModelString(): string | undefined {
  return getChosenModels().embedding ?? (getSettings().serviceKey ? HOSTED_EMBEDDING_MODEL : undefined)
}

export async function getSessionAttachmentEmbeddingProvider(
  modelString = getSessionAttachmentEmbeddingModelString(),
): Promise<EmbeddingResolution> {
  if (!modelString) throw new Error('session attachment embedding model not set')
  return { provider: await loadEmbeddingModel(modelString), modelString }
}
