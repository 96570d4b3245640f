// Tools throw these to stop a reply until people decide. Names and fields are stored with the paused call.
import type { FileMutationApprovalStats } from '../../../shared/session/message'

/** A command wants to run on the user's own machine. */
export class UserExecApprovalPausedError extends Error {
  override readonly name = 'UserExecApprovalPausedError'
  readonly kind = 'command'
  readonly toolCallId: string
  readonly command: string
  readonly workdir?: string
  readonly explanation?: string
  readonly explanationError?: boolean

  constructor(pause: CommandPause) {
    super(`User approval required before executing command: ${pause.command}`)
    this.toolCallId = pause.toolCallId
    this.command = pause.command
    this.workdir = pause.workdir
    this.explanation = pause.explanation
    this.explanationError = pause.explanationError
  }
}

interface CommandPause {
  toolCallId: string
  command: string
  workdir?: string
  /** What a model says that the command does. */
  explanation?: string
  /** It could not say. */
  explanationError?: boolean
}

/** A command failed in the sandbox and wants another try outside of it. */
export class CommandEscalationApprovalPausedError extends Error {
  override readonly name = 'CommandEscalationApprovalPausedError'
  readonly kind = 'command_escalation'
  readonly toolCallId: string
  readonly command: string
  readonly retryOf: string
  readonly justification: string
  readonly workdir: string

  constructor(pause: { toolCallId: string; command: string; retryOf: string; justification: string; workdir: string }) {
    super(`User approval required before retrying command with full access: ${pause.command}`)
    this.toolCallId = pause.toolCallId
    this.command = pause.command
    this.retryOf = pause.retryOf
    this.justification = pause.justification
    this.workdir = pause.workdir
  }
}

/** A file outside the sandbox is to be written. */
export class FileMutationApprovalPausedError extends Error {
  override readonly name = 'FileMutationApprovalPausedError'
  readonly kind = 'file'
  readonly toolCallId: string
  readonly title: string
  readonly preview: string
  readonly stats?: FileMutationApprovalStats

  constructor(pause: { toolCallId: string; title: string; preview: string; stats?: FileMutationApprovalStats }) {
    super(`User approval required before mutating file: ${pause.title}`)
    this.toolCallId = pause.toolCallId
    this.title = pause.title
    this.preview = pause.preview
    this.stats = pause.stats
  }
}
