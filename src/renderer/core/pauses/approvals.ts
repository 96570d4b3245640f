// The kinds of approval. A new one has a row here, an error below that a tool throws, and the form in which it is stored
// with its call (`ToolCallPauseReasonSchema`). The cards in which people decide are drawn from these.
import type { MessageToolCallPart, ToolCallPauseReason } from '../../../shared/session/message'
import type { PlainTextKey } from '../../locales/text-keys'
import { getToolTraits } from '../tools/tools'
import type { PausedToolCallExecutionContext } from './paused-tool-calls'

export type ApprovalPauseReason = Exclude<ToolCallPauseReason, { type: 'tool_call_limit' }>
type ApprovalType = ApprovalPauseReason['type']
type ReasonOf<Type extends ApprovalType> = Extract<ApprovalPauseReason, { type: Type }>

export interface Approval<Reason = ApprovalPauseReason> {
  /** What it is about. Without it the card has a title of its own. */
  title?: PlainTextKey
  /** What the step in the reply says, in place of the title. */
  request?: PlainTextKey
  /** What people see before they decide. */
  describe(reason: Reason): ApprovalCard
  /** What the model reads when people refuse, in the form that the tool has. */
  denial: object
  /** What the tool learns when they allow it, so that it does just what they have seen. */
  tellTool?(reason: Reason): Partial<PausedToolCallExecutionContext>
  /** People see it also while the tool runs. */
  staysWhileRunning?: true
  /** For the usage statistics. */
  countAs?(toolName: string): 'user_exec' | 'file_write' | 'file_edit' | undefined
}

export interface ApprovalCard {
  title?: string
  /** What they decide on, whole. Null stands for what the call would make of a file. */
  text: string | null
  /** The text is made of sentences. */
  isProse?: boolean
  /** Where a command would run. */
  workdir?: string
  /** By the model that asks. */
  justification?: string
  /** By another one, which may have failed to give any. */
  explanation?: string
  explanationError?: boolean
}

export const COMMAND_DENIED = { success: false, exitCode: null, stdout: '', stderr: 'Command denied by user.' }

const approvals: { [Type in ApprovalType]: Approval<ReasonOf<Type>> } = {
  user_exec_approval: {
    title: 'Run Command',
    request: 'Approval required before executing this command.',
    describe: ({ command, ...card }) => ({ ...card, text: command }),
    denial: COMMAND_DENIED,
    tellTool: ({ command, workdir }) => ({
      approvalPreview: command,
      ...(workdir && { approvalWorkdir: workdir }),
    }),
    countAs: () => 'user_exec',
  },
  command_escalation_approval: {
    title: 'Retry with full access',
    request: 'Approval required before retrying this command with full access.',
    describe: ({ command, ...card }) => ({ ...card, text: command }),
    denial: COMMAND_DENIED,
    tellTool: ({ command, workdir, retryOf }) => ({
      approvalPreview: command,
      approvalWorkdir: workdir,
      approvalRetryOf: retryOf,
    }),
  },
  file_mutation_approval: {
    request: 'Approval required before modifying files.',
    describe: ({ title }) => ({ title, text: null }),
    denial: { success: false, error: 'File mutation denied by user.' },
    tellTool: ({ title }) => ({ approvalPreview: title }),
    countAs: toolName => getToolTraits(toolName).approval,
  },
  app_action_approval: {
    describe: ({ title, preview, action }) => ({ title, text: preview, isProse: action.startsWith('memory.') }),
    denial: { success: false, error: 'Parlane action denied by user.' },
    tellTool: ({ details, preview }) => ({ approvalDetails: details, approvalPreview: preview }),
    staysWhileRunning: true,
  },
}

export const getApproval = (reason: ApprovalPauseReason): Approval => approvals[reason.type]

export function isApprovalPauseReason(reason: ToolCallPauseReason | undefined): reason is ApprovalPauseReason {
  return reason !== undefined && Object.hasOwn(approvals, reason.type)
}

/** What the usage statistics call an approval; only some kinds are counted. */
export function getApprovalTrackingTarget({ pauseReason: reason, toolName }: MessageToolCallPart) {
  return (isApprovalPauseReason(reason) && getApproval(reason).countAs?.(toolName)) || null
}

// Tools throw these to stop a reply until people decide. The fields are those that are stored with the paused call. Their
// names are made of the type (`getPauseType`).

type Pause<Type extends ApprovalType> = { toolCallId: string } & Omit<ReasonOf<Type>, 'type'>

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
