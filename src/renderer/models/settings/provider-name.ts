/*
 * Gives the name of a provider by its id, as a plain function and as a hook that follows the
 * settings.
 */
import { getSystemProviders } from '../../../shared/providers/registry'
import type { Settings } from '../../../shared/settings/settings'
import { useSettingsStore } from '../../platform/settings/current-settings'

/** What people call it; one that is gone keeps its id. */
export const nameProvider = (
  providerId: string,
  { customProviders = [] }: Pick<Partial<Settings>, 'customProviders'>,
) => [...customProviders, ...getSystemProviders()].find(({ id }) => id === providerId)?.name || providerId

/**
 * The selected value is a string, so it compares by content and not by identity.
 */
export const useProviderName = (providerId: string) => useSettingsStore(settings => nameProvider(providerId, settings))
