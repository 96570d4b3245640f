// Models of the registry in the form in which providers list them.
import type { ProviderModelInfo } from '../../providers/provider-records'
import { getRegistry, type ModelMetadata } from './model-registry'

export function getProviderModelsFromRegistry(providerId: string): ProviderModelInfo[] {
  return Object.values(getRegistry()[providerId] ?? {}).map(toProviderModelInfo)
}

/** Chat models of the last months that the program doesn't know by itself and the provider's list doesn't hold. */
export function getDiscoveredModels(
  providerId: string,
  curatedModelIds: readonly string[],
  listedModelIds: readonly string[],
  months = 6,
): ProviderModelInfo[] {
  const known = new Set([...curatedModelIds, ...listedModelIds].map(modelId => modelId.toLowerCase()))
  const firstDay = new Date()
  firstDay.setMonth(firstDay.getMonth() - months)
  const oldest = firstDay.toISOString().slice(0, 10)
  return Object.values(getRegistry()[providerId] ?? {})
    .filter(
      ({ modelId, status, type, releaseDate }) =>
        !known.has(modelId.toLowerCase()) &&
        status !== 'deprecated' &&
        type === 'chat' &&
        !!releaseDate &&
        releaseDate >= oldest,
    )
    .map(model => ({ ...toProviderModelInfo(model), labels: ['new'] }))
}

function toProviderModelInfo({
  modelId,
  type,
  name,
  capabilities,
  contextWindow,
  maxOutput,
}: ModelMetadata): ProviderModelInfo {
  return {
    modelId,
    type,
    nickname: name,
    capabilities: [...capabilities],
    // Lists are stored, where a window of 0 would be taken for its real size.
    contextWindow: contextWindow || undefined,
    maxOutput: maxOutput || undefined,
  }
}
