import type { UserExecRequest } from '../../../../shared/commands/user-exec'
import type { CommandApprovalMode } from '../../../../shared/settings/session-settings'
import { UserExecApprovalPausedError } from '../../../core/pauses/approvals'
import { trackEvent } from '../../../platform/analytics/track-event'
import type { ToolCallContext } from '../tool-group'

export interface HostApproval {
  approvalMode: CommandApprovalMode
  /** Who allows a command unasked; throws the pause when nobody does. */
  requestSmartApproval(
    toolCallId: string,
    command: string,
    workdir: string,
    signal?: AbortSignal,
    isSentBack?: boolean,
  ): Promise<'whitelist' | 'ai'>
}

/** An approval holds for the command and the folder that people saw. */
export const isApprovedFor = (context: ToolCallContext, command: string, workdir: string): boolean =>
  Boolean(context.approved) && context.approvalPreview === command && context.approvalWorkdir === workdir

/** Who has allowed the command to run on the user's machine; throws the pause when they have to be asked. */
export async function approveHostRun(
  { approvalMode, requestSmartApproval }: HostApproval,
  tool: 'run_command' | 'user_exec',
  command: string,
  workdir: string,
  context: ToolCallContext,
): Promise<UserExecRequest['approvalSource']> {
  const { toolCallId, abortSignal } = context
  if (isApprovedFor(context, command, workdir)) return 'user'
  if (approvalMode === 'full_access') {
    trackEvent('agent_mode_full_access_bypass', tool)
    return 'full_access'
  }
  if (approvalMode === 'always_ask') throw new UserExecApprovalPausedError({ toolCallId, command, workdir })
  return requestSmartApproval(toolCallId, command, workdir, abortSignal)
}

/** Asks people after all: the main process has found that something in the folder makes more of the command. */
export async function askForSentBack(
  { requestSmartApproval }: HostApproval,
  command: string,
  workdir: string,
  { toolCallId, abortSignal }: ToolCallContext,
): Promise<never> {
  await requestSmartApproval(toolCallId, command, workdir, abortSignal, true)
  throw new UserExecApprovalPausedError({ toolCallId, command, workdir })
}
