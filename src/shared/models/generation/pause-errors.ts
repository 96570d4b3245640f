import { pascalCase } from 'es-toolkit'
import { type ToolCallPauseReason, ToolCallPauseReasonSchema } from '../../session/message'

/**
 * Tools stop a reply with one of these errors when a call has to wait for the user. An error that crossed the model
 * layer may be a plain copy, so it is known by its name and never by its class.
 */
export function getPauseType(value: unknown): ToolCallPauseReason['type'] | undefined {
  return typeof value === 'object' && value !== null && 'name' in value ? typesByName.get(value.name) : undefined
}

/** For "user_exec_approval" the name is "UserExecApprovalPausedError". */
const typesByName: ReadonlyMap<unknown, ToolCallPauseReason['type']> = new Map(
  ToolCallPauseReasonSchema.options.map(({ shape: { type } }) => [`${pascalCase(type.value)}PausedError`, type.value]),
)

export const isPersistentToolCallPauseError = (value: unknown): boolean => getPauseType(value) !== undefined

interface Step {
  readonly content: readonly { readonly type: string; readonly error?: unknown }[]
}

/** Ends the model's loop of steps after a step in which a call was paused. */
export function stopWhenPersistentToolCallPause() {
  return ({ steps }: { steps: readonly Step[] }): boolean =>
    steps.at(-1)?.content.some(item => item.type === 'tool-error' && isPersistentToolCallPauseError(item.error)) ??
    false
}
