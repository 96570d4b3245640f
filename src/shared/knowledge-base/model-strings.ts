// How retrieval names a model in one text: provider and model with a colon between them.
import type { ModelSelection } from '../settings/settings'

/** Models may hold further colons. */
export function parseKnowledgeBaseModelString(text: string): { providerId: string; modelId: string } | null {
  const [, providerId, modelId] = /^([^:]+):(.+)$/s.exec(text) ?? []
  return providerId && modelId ? { providerId, modelId } : null
}

export function toRagModelString(model: ModelSelection | undefined): string | undefined {
  return model?.provider && model.model ? `${model.provider}:${model.model}` : undefined
}
