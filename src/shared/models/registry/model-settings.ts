// The record that a model object is built from, out of what the user stored and what the program knows.
import type { ModelProviderType, ProviderModelInfo } from '../../providers/provider-records'
import { type ReasoningModel, withResolvedModelApiStyle } from '../reasoning/api-style'

/** The user's record wins, but one that never said what the model can do takes that from the default record. */
export function mergeProviderModelCapabilities(
  stored: ProviderModelInfo | undefined,
  defaults: ProviderModelInfo | undefined,
): ProviderModelInfo | undefined {
  if (!stored || stored.capabilities || !defaults?.capabilities) return stored ?? defaults
  return { ...stored, capabilities: defaults.capabilities }
}

export function withReasoningApiStyle<T extends ReasoningModel>(
  model: T,
  providerType: ModelProviderType | undefined,
  providerId: string | undefined,
): T {
  return withResolvedModelApiStyle(model, { providerId, providerType })
}
