import { skipToken, useQuery } from '@tanstack/react-query'
import type { ChosenModel } from '../../../../engine/sessions/new-chat-model'
import { createModel } from '../../../../models/dependencies/create-model'
import { useModelRegistryVersion } from '../../../../models/registry/use-model-registry-version'
import { useSettingsStore } from '../../../../platform/settings/current-settings'

interface ToolCapability {
  modelSupportsAgentMode: boolean
  /** Files that are too long for a request can be searched. */
  modelSupportToolUseForFile: boolean
}

const CAPABLE: ToolCapability = { modelSupportsAgentMode: true, modelSupportToolUseForFile: true }

/**
 * Whether the model can use tools well enough to work with them. It is asked itself, since providers have rules of their
 * own for that; until it is known, and where it can't be found out, it can.
 */
export function useModelToolCapability(model: ChosenModel | undefined): ToolCapability {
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
  return data ?? CAPABLE
}

async function askModel(choice: ChosenModel): Promise<ToolCapability> {
  // It brings the SDK of all providers, which the first screen does not wait for.
  await new Promise(resolve => requestIdleCallback(resolve))
  const model = await createModel(choice)
  return {
    modelSupportsAgentMode: model.isSupportToolUse('agent'),
    modelSupportToolUseForFile: model.isSupportToolUse('read-file'),
  }
}
