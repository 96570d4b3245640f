import { isDeepSeekWeakToolUse } from '../../../../../shared/models/reasoning/model-families'
import type { ProviderModelInfo } from '../../../../../shared/providers/provider-records'
import type { WorkModeEntry } from '../../../../../shared/settings/session-settings'
import { featureFlags } from '../../../../platform/feature-flags'

export interface WorkModeStatus {
  /** An open mode ("auto") shows as off. */
  displayValue: 'on' | 'off'
  isActive: boolean
  /** Commands, skills, servers and folders can be looked at, but not used. */
  capabilitiesDisabled: boolean
  modelUnsupported: boolean
}

/** Whether a chat works as an agent, of which its mode is only one half: the other is a model that can use tools. */
export function getWorkModeStatus({ value }: WorkModeEntry, modelSupportsAgentMode: boolean): WorkModeStatus {
  const isActive = value === 'on' && modelSupportsAgentMode && featureFlags.agentMode
  return {
    displayValue: isActive ? 'on' : 'off',
    isActive,
    capabilitiesDisabled: !isActive,
    modelUnsupported: !modelSupportsAgentMode,
  }
}

/** For choosing a model in a chat that works: whether this one is of no use there. */
export const lacksAgentTools = ({ modelId, capabilities = [] }: ProviderModelInfo): boolean =>
  !capabilities.includes('tool_use') || isDeepSeekWeakToolUse(modelId, 'agent')
