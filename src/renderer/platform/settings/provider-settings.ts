import type { ProviderSettings } from '../../../shared/providers/provider-records'
import type { Settings } from '../../../shared/settings/settings'

/** Fields to replace, or a function that gives them for the provider's entry as it is. */
export type ProviderChange =
  Partial<ProviderSettings> | ((current: ProviderSettings | undefined) => Partial<ProviderSettings>)

/** Changes one provider's entry and leaves the others alone. */
export function mergeProviderSettings(
  { providers }: Settings,
  provider: string,
  change: ProviderChange,
): Pick<Settings, 'providers'> {
  const current = providers?.[provider]
  const fields = typeof change === 'function' ? change(current) : change
  return { providers: { ...providers, [provider]: { ...current, ...fields } } }
}
