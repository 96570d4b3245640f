import { isExpectedGenerationError } from '../../../shared/models/generation/expected-errors'
import type { WorkModeValue } from '../../../shared/settings/session-settings'
import { normalizePlausibleModel, normalizePlausibleProvider } from '../analytics/normalize'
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

/** "mcp__server__tool" names a server of the user. */
function hideToolServer(toolName: string): string {
  const [kind, server, ...tool] = toolName.split('__')
  return kind === 'mcp' && server && tool.length > 0 ? ['mcp', ...tool].join('__') : toolName
}
