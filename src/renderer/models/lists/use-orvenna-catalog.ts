import { queryOptions, useQuery } from '@tanstack/react-query'
import { isEqual, pick } from 'es-toolkit'
import { ORVENNA_PROVIDER_ID } from '../../../shared/providers/orvenna'
import type { ProviderModelInfo } from '../../../shared/providers/provider-records'
import { rendererApplication } from '../../platform/application'
import { mergeProviderSettings } from '../../platform/settings/provider-settings'
import { fetchOrvennaCatalog } from './orvenna-catalog'

const MINUTE = 60_000

/** The settings get each list once, when it has been fetched, however many screens ask for it. */
export const orvennaCatalogQuery = queryOptions({
  queryKey: ['orvenna-recommended-models-v1'],
  async queryFn({ signal }) {
    const models = await fetchOrvennaCatalog(signal)
    storeModels(models)
    return models
  },
  staleTime: 5 * MINUTE,
  refetchInterval: 30 * MINUTE,
  retry: 1,
})

/** Keeps the recommended models fresh while the screen is there. */
export function useOrvennaCatalog() {
  return useQuery(orvennaCatalogQuery)
}

function storeModels(models: ProviderModelInfo[]) {
  const { settings } = rendererApplication
  const stored = settings.getSettings().providers?.[ORVENNA_PROVIDER_ID]
  if (!stored || isEqual(stored.models?.map(pickPublished), models.map(pickPublished))) return
  settings.updateSettings(current => mergeProviderSettings(current, ORVENNA_PROVIDER_ID, { models }))
}

/** What the catalogue says about a model. Stored records have more fields, which would never be equal. */
function pickPublished(model: ProviderModelInfo) {
  return pick(model, ['modelId', 'nickname', 'type', 'capabilities'])
}
