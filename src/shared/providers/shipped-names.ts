// What may be told of the models that people use: names that come with the program.
import { ORVENNA_MODELS, ORVENNA_PROVIDER_ID } from './orvenna'
import { ModelProviderEnum } from './provider-records'
import { getProviderDefinition } from './registry'

/** Names that people give to their own services and models stay with them. */
export function normalizePlausibleProvider(provider: string | undefined): string {
  if (!provider) return 'unknown'
  return listShippedModels(provider) ? provider : 'custom'
}

export function normalizePlausibleModel(provider: string | undefined, modelId: string | undefined): string {
  if (!modelId) return 'unknown'
  if (provider === ModelProviderEnum.ParlaneAI) return modelId
  return provider && listShippedModels(provider)?.includes(modelId) ? modelId : 'custom'
}

/** Nothing for a provider that doesn't come with the program. The one that all begin with is stored like their own. */
export function listShippedModels(provider: string): string[] | undefined {
  if (provider === ORVENNA_PROVIDER_ID) return ORVENNA_MODELS.map(({ modelId }) => modelId)
  const definition = getProviderDefinition(provider)
  if (!definition) return undefined
  const { curatedModelIds = [], defaultSettings } = definition
  return [...curatedModelIds, ...(defaultSettings?.models ?? []).map(({ modelId }) => modelId)]
}
