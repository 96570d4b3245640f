import { useStore } from 'zustand'
import { ORVENNA_PROVIDER_ID } from '../../../../shared/providers/orvenna'
import type { Settings } from '../../../../shared/settings/settings'
import { HOSTED_PROVIDER_ID } from '../../../models/hosted/use-parlane-ai-models'
import { getUsableProviders } from '../../../models/lists/offered-providers'
import { rendererApplication } from '../../../platform/application'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import type { ChosenModel } from '../work-mode/model-tool-capability'

/**
 * New chats begin with a model of Orvenna until people choose another default. Who has no key there and was answered by
 * another service goes on with that one.
 */
export function useModelWithoutKey(): ChosenModel | undefined {
  const last = useStore(rendererApplication.lastUsedModelStore, ({ chat }) => chat)
  const isNeeded = useSettingsStore(
    settings =>
      !settings.providers?.[ORVENNA_PROVIDER_ID]?.apiKey && last !== undefined && canBeAsked(last.provider, settings),
  )
  return isNeeded ? last : undefined
}

const canBeAsked = (provider: string, settings: Settings) =>
  provider === HOSTED_PROVIDER_ID
    ? Boolean(settings.serviceKey)
    : getUsableProviders(settings).some(({ id }) => id === provider)
