// The hosted service sorts its models into groups and tells more about each than other providers do.
import type { ProviderModelInfo } from '../../../shared/providers/provider-records'
import type { ModelSelection } from '../../../shared/settings/settings'
import { type ModelQuery, matchesSearch } from './model-search'

/** What the service tells of every model, whoever answers for it. */
export interface RemoteModelInfo extends Pick<ProviderModelInfo, 'labels' | 'capabilities' | 'type' | 'apiStyle'> {
  modelId: string
  modelName: string
  /** Tokens; 0 means unknown. */
  contextWindow?: number
}

export interface HostedModel extends RemoteModelInfo {
  /** "high", "medium" or anything else for a cheap one. */
  costLevel: string
  description: string
  access: { available: boolean }
}

export interface HostedModelList {
  provider: { id: string; name: string }
  groups: { id: string; modelIds: string[] }[]
  models: Record<string, HostedModel>
}

export interface HostedModelGroup {
  id: string
  models: HostedModel[]
}

interface HostedModelQuery extends ModelQuery {
  /** Models that the user took off the list. */
  excludedModels?: readonly string[]
  /** As the settings keep them. */
  favoritedModels?: readonly ModelSelection[]
}

/** All groups, also those in which the search finds nothing; among favourites only those that hold one. */
export function listHostedModels(
  { provider, groups, models }: HostedModelList,
  { tab, search, modelFilter, excludedModels = [], favoritedModels = [] }: HostedModelQuery,
): HostedModelGroup[] {
  const favorites = favoritedModels.filter(favorite => favorite.provider === provider.id).map(({ model }) => model)
  const isListed = (model: HostedModel) =>
    !excludedModels.includes(model.modelId) &&
    (tab === 'all' || favorites.includes(model.modelId)) &&
    (modelFilter?.(toProviderModelInfo(model), 'parlane-ai') ?? true) &&
    matchesSearch(search, [provider.name, model.modelId, model.modelName])
  return groups
    .map(({ id, modelIds }) => ({ id, models: modelIds.flatMap(modelId => models[modelId] ?? []).filter(isListed) }))
    .filter(group => tab === 'all' || group.models.length > 0)
}

export function modelListToProviderModels(list: HostedModelList | undefined): ProviderModelInfo[] {
  if (!list) return []
  return list.groups.flatMap(({ modelIds }) =>
    modelIds.flatMap(modelId => {
      const model = list.models[modelId]
      return model ? toProviderModelInfo(model) : []
    }),
  )
}

export function toProviderModelInfo(model: RemoteModelInfo): ProviderModelInfo {
  const { modelId, modelName, labels, capabilities, type, apiStyle, contextWindow } = model
  return {
    modelId,
    nickname: modelName,
    labels,
    capabilities,
    type,
    apiStyle,
    contextWindow: contextWindow || undefined,
  }
}
