import { useMemo } from 'react'
import { useStore } from 'zustand'
import { ORVENNA_PROVIDER_ID } from '../../../../shared/providers/orvenna'
import type { Settings } from '../../../../shared/settings/settings'
import { HOSTED_PROVIDER_ID, useParlaneAIModels } from '../../../models/hosted/use-parlane-ai-models'
import { getUsableProviders } from '../../../models/lists/offered-providers'
import { rendererApplication } from '../../../platform/application'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import type { ChosenModel } from '../input/work-mode/model-tool-capability'

/**
 * New chats begin with a model of Orvenna until people choose another default. Who has no key there goes on with the
 * service that they asked last, or begins with the hosted one where they have signed in.
 */
export function useModelWithoutKey(): ChosenModel | undefined {
  const last = useStore(rendererApplication.lastUsedModelStore, ({ chat }) => chat)
  const hasKey = useSettingsStore(settings => Boolean(settings.providers?.[ORVENNA_PROVIDER_ID]?.apiKey))
  const canAskLast = useSettingsStore(settings => last !== undefined && canBeAsked(last.provider, settings))
  const canAskHosted = useSettingsStore(settings => canBeAsked(HOSTED_PROVIDER_ID, settings))
  const { parlaneAIModels } = useParlaneAIModels()
  return useMemo(() => {
    if (hasKey) return undefined
    if (canAskLast) return last
    const [hosted] = parlaneAIModels
    return canAskHosted && hosted ? { provider: HOSTED_PROVIDER_ID, modelId: hosted.modelId } : undefined
  }, [hasKey, canAskLast, last, canAskHosted, parlaneAIModels])
}

const canBeAsked = (provider: string, settings: Settings) =>
  provider === HOSTED_PROVIDER_ID
    ? Boolean(settings.serviceKey)
    : getUsableProviders(settings).some(({ id }) => id === provider)
