// What the picker shows of a model, whichever provider it comes from.

import type { ProviderModelInfo } from '../../../../../shared/providers/provider-records'
import type { HostedModel } from '../../../../models/lists/hosted-models'
import { toProviderModelInfo } from '../../../../models/lists/hosted-models'

export interface ModelOption {
  providerId: string
  providerName: string
  modelId: string
  name: string
  capabilities: NonNullable<ProviderModelInfo['capabilities']>
  labels: readonly string[]
  /** "high", "medium", or anything else for a cheap one. */
  costLevel?: string
  description?: string
  /** Why it can't be chosen. */
  disabledReason?: string
}

/** Gives the reason why a model is listed but can't be chosen. */
export type ModelDisabledCheck = (model: ProviderModelInfo, providerId: string) => string | undefined

interface Provider {
  id: string
  name: string
}

export function toModelOption(model: ProviderModelInfo, provider: Provider, check?: ModelDisabledCheck): ModelOption {
  return {
    providerId: provider.id,
    providerName: provider.name,
    modelId: model.modelId,
    name: model.nickname || model.modelId,
    capabilities: model.capabilities ?? [],
    labels: model.labels ?? [],
    disabledReason: check?.(model, provider.id),
  }
}

export function toHostedModelOption(
  model: HostedModel,
  provider: Provider,
  unavailable: string,
  check?: ModelDisabledCheck,
): ModelOption {
  const { costLevel, description, access } = model
  const option = toModelOption(toProviderModelInfo(model), provider, check)
  return { ...option, costLevel, description, disabledReason: access.available ? option.disabledReason : unavailable }
}
