/*
 * Looks up the name to show for a chosen model and follows the settings as they change.
 */
import { getSystemProviders } from '../../../../../shared/providers/registry'
import { useSettingsStore } from '../../../../platform/settings/current-settings'

/** The name that the provider's list gives a model, or its id. */
export function useModelLabel(model: { provider: string; modelId: string } | undefined): string | undefined {
  return useSettingsStore(({ providers, customProviders = [] }) => {
    if (!model) return undefined
    const baseInfo = [...customProviders, ...getSystemProviders()].find(({ id }) => id === model.provider)
    // A saved list replaces the default one as a whole, even when it is empty; a model missing
    // from it shows its id.
    const models = providers?.[model.provider]?.models ?? baseInfo?.defaultSettings?.models ?? []
    return models.find(({ modelId }) => modelId === model.modelId)?.nickname || model.modelId
  })
}
