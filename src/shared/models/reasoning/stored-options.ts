// A chat remembers the reasoning options of each model that it was used with.
import type { ProviderOptions, SessionSettings } from '../../settings/session-settings'

type StoredOptions = Pick<SessionSettings, 'providerOptionsByModel'>

export function getReasoningOptionsModelKey(provider: string | undefined, modelId: string | undefined): string {
  return `${provider ?? ''}:${modelId ?? ''}`
}

export function resolveReasoningProviderOptions(
  settings: StoredOptions | undefined,
  provider: string | undefined,
  modelId: string | undefined,
): ProviderOptions | undefined {
  return settings?.providerOptionsByModel?.[getReasoningOptionsModelKey(provider, modelId)]
}

/** The settings to change: without options the model's entry goes, and the old field for all models always does. */
export function setReasoningProviderOptionsForModel(
  settings: StoredOptions | undefined,
  provider: string | undefined,
  modelId: string | undefined,
  options: ProviderOptions | undefined,
): Pick<SessionSettings, 'providerOptions' | 'providerOptionsByModel'> {
  const key = getReasoningOptionsModelKey(provider, modelId)
  const { [key]: _replaced, ...others } = settings?.providerOptionsByModel ?? {}
  return { providerOptions: undefined, providerOptionsByModel: options ? { ...others, [key]: options } : others }
}
