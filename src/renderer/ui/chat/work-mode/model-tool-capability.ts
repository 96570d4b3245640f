import { skipToken, useQuery } from '@tanstack/react-query'
import { createModel } from '../../../models/dependencies/create-model'
import { useModelRegistryVersion } from '../../../models/registry/use-model-registry-version'
import { useSettingsStore } from '../../../platform/settings/current-settings'

export interface ChosenModel {
  provider: string
  modelId: string
}

export interface ModelToolCapability {
  /** True until it is known, and where it can't be found out. */
  modelSupportsAgentMode: boolean
  /** False until it is known. */
  modelSupportToolUseForFile: boolean
  isModelToolCapabilityFetched: boolean
}

/** What the model can do with tools. It is asked itself, since providers have their own rules for that. */
export function useModelToolCapability(model: ChosenModel | undefined): ModelToolCapability {
  const { provider = '', modelId = '' } = model ?? {}
  const record = useSettingsStore(settings =>
    settings.providers?.[provider]?.models?.find(known => known.modelId === modelId),
  )
  const { data } = useQuery({
    queryKey: ['model-tool-capability', provider, modelId, record, useModelRegistryVersion()],
    queryFn: provider && modelId ? () => askModel({ provider, modelId }) : skipToken,
    staleTime: 300_000,
    gcTime: 600_000,
  })
  return {
    modelSupportsAgentMode: data?.agent ?? true,
    modelSupportToolUseForFile: data?.readFile ?? false,
    isModelToolCapabilityFetched: data !== undefined,
  }
}

async function askModel(choice: ChosenModel) {
  // It brings the SDK of all providers, which the first screen does not wait for.
  await new Promise(resolve => requestIdleCallback(resolve))
  const model = await createModel(choice)
  return { agent: model.isSupportToolUse('agent'), readFile: model.isSupportToolUse('read-file') }
}
