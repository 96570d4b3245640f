import { isExpectedGenerationError } from '../../../shared/models/generation/expected-errors'
import { normalizePlausibleModel, normalizePlausibleProvider } from '../../../shared/providers/shipped-names'
import type { WorkModeValue } from '../../../shared/settings/session-settings'
import { reportError } from './report-error'

export interface WorkModeFailure {
  operation: string
  provider?: string
  model?: string
  agentMode?: WorkModeValue
  fullAccess?: boolean
  toolName?: string
  pauseType?: string
  operationType?: string
}

/** Reports a failure of an agent's reply, unless a service or the settings are to blame. */
export function captureAgentModeException(error: unknown, failure: WorkModeFailure): void {
  if (isExpectedGenerationError(error)) return
  reportError(error, {
    domain: 'agent-mode',
    operation: failure.operation,
    priority: 'high',
    tags: {
      provider: normalizePlausibleProvider(failure.provider),
      model: normalizePlausibleModel(failure.provider, failure.model),
      agent_mode: failure.agentMode,
      full_access: failure.fullAccess?.toString(),
      tool_name: failure.toolName && hideToolServer(failure.toolName),
      pause_type: failure.pauseType,
      operation_type: failure.operationType,
    },
  })
}

/** "mcp__server__tool" names a server of the user. Without a third part, the second may be the server's. */
const hideToolServer = (toolName: string) => toolName.replace(/^mcp(?:__.+(?=__)|__.*)/, 'mcp')
