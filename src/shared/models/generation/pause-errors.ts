/**
 * Tools stop a reply with one of these errors when a call has to wait for the user. An error that crossed the model
 * layer may be a plain copy, so it is known by its name and never by its class.
 */
export const PERSISTENT_TOOL_CALL_PAUSE_ERROR_NAMES: ReadonlySet<string> = new Set([
  'ToolCallLimitPausedError',
  'UserExecApprovalPausedError',
  'CommandEscalationApprovalPausedError',
  'FileMutationApprovalPausedError',
  'AppActionApprovalPausedError',
])

export function isPersistentToolCallPauseError(value: unknown): boolean {
  if (typeof value !== 'object' || value === null || !('name' in value)) return false
  return PERSISTENT_TOOL_CALL_PAUSE_ERROR_NAMES.has(String(value.name))
}

interface Step {
  readonly content: readonly { readonly type: string; readonly error?: unknown }[]
}

/** Ends the model's loop of steps after a step in which a call was paused. */
export function stopWhenPersistentToolCallPause() {
  return ({ steps }: { steps: readonly Step[] }): boolean =>
    steps.at(-1)?.content.some(item => item.type === 'tool-error' && isPersistentToolCallPauseError(item.error)) ??
    false
}
