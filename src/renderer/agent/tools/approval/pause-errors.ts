// Tools throw these to stop a reply until people decide. The fields are those that are stored with the paused call, and
// the name tells which kind of pause it is.
import type { ToolCallPauseReason } from '../../../../shared/session/message'

type Pause<Type extends ToolCallPauseReason['type']> = { toolCallId: string } & Omit<
  Extract<ToolCallPauseReason, { type: Type }>,
  'type'
>

/** A command wants to run on the user's own machine. */
export class UserExecApprovalPausedError extends Error {
  override readonly name = 'UserExecApprovalPausedError'
  readonly kind = 'command'

  constructor(pause: Pause<'user_exec_approval'>) {
    super(`User approval required before executing command: ${pause.command}`)
    Object.assign(this, pause)
  }
}

/** A command failed in the sandbox and wants another try outside of it. */
export class CommandEscalationApprovalPausedError extends Error {
  override readonly name = 'CommandEscalationApprovalPausedError'
  readonly kind = 'command_escalation'

  constructor(pause: Pause<'command_escalation_approval'>) {
    super(`User approval required before retrying command with full access: ${pause.command}`)
    Object.assign(this, pause)
  }
}

/** The model wants something of the program itself. */
export class AppActionApprovalPausedError extends Error {
  override readonly name = 'AppActionApprovalPausedError'
  readonly kind = 'app_action'

  constructor(pause: Pause<'app_action_approval'>) {
    super(`User approval required before: ${pause.title}`)
    Object.assign(this, pause)
  }
}

/** A file outside the sandbox is to be written. */
export class FileMutationApprovalPausedError extends Error {
  override readonly name = 'FileMutationApprovalPausedError'
  readonly kind = 'file'

  constructor(pause: Pause<'file_mutation_approval'>) {
    super(`User approval required before mutating file: ${pause.title}`)
    Object.assign(this, pause)
  }
}
