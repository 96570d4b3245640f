import type { SessionSettings } from '../../../shared/settings/session-settings'
import { resolveCommandApprovalMode } from '../../../shared/settings/session-settings'
import type { Settings } from '../../../shared/settings/settings'

/** So many tool calls may a reply make before the user is asked. */
export const MAX_TOOL_CALLS_BEFORE_CONFIRMATION = 25

export class ToolCallLimitPausedError extends Error {
  override readonly name = 'ToolCallLimitPausedError'

  constructor(
    readonly toolCallId: string,
    readonly toolName: string,
    readonly maxToolCalls: number,
  ) {
    super(`Tool call limit reached before executing ${toolName}`)
  }
}

/** Whoever lets commands run unasked is not asked about their number either, unless the chat says so. */
export function shouldPauseOnToolCallLimit(
  sessionSettings?: SessionSettings,
  globalSettings?: Partial<Pick<Settings, 'pauseOnToolCallLimit'>>,
): boolean {
  if (sessionSettings?.pauseOnToolCallLimit !== undefined) return sessionSettings.pauseOnToolCallLimit
  if (sessionSettings && resolveCommandApprovalMode(sessionSettings) === 'full_access') return false
  return globalSettings?.pauseOnToolCallLimit ?? true
}

type Execute = (input: unknown, options?: { toolCallId?: string }) => unknown

/** Counts the executions of all these tools together. Wrap them anew for each run. */
export function withToolCallLimitPause<Tools extends object>(tools: Tools, limit: number): Tools {
  let executed = 0
  const wrapped = Object.entries(tools).map(([toolName, tool]: [string, unknown]) => {
    if (!isExecutable(tool)) return [toolName, tool]
    const execute: Execute = (input, options) => {
      if (executed < limit) {
        executed++
        return tool.execute(input, options)
      }
      if (options?.toolCallId) throw new ToolCallLimitPausedError(options.toolCallId, toolName, limit)
      return { error: `Tool call limit reached (${limit}). Please continue manually.` }
    }
    return [toolName, { ...tool, execute }]
  })
  return Object.fromEntries(wrapped)
}

export function isExecutable(tool: unknown): tool is { execute: Execute } {
  return typeof tool === 'object' && tool !== null && 'execute' in tool && typeof tool.execute === 'function'
}
