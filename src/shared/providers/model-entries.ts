// Entries of the lists with which providers begin.
import type { ModelCapability, ProviderModelInfo } from './provider-records'

/** Sizes are tokens. What stays open is filled in from the catalogue. */
export function chatModel(
  modelId: string,
  capabilities: ModelCapability[],
  contextWindow?: number,
  maxOutput?: number,
  nickname?: string,
): ProviderModelInfo {
  return { modelId, nickname, capabilities, contextWindow, maxOutput }
}

export const embeddingModel = (modelId: string): ProviderModelInfo => ({ modelId, type: 'embedding' })

export const rerankModel = (modelId: string): ProviderModelInfo => ({ modelId, type: 'rerank' })
