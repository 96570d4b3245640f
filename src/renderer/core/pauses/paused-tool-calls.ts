// Tool calls that wait for the user: how they get there, which of them one decision settles, how they run again.
import type {
  AppActionApprovalDetails,
  Message,
  MessageContentPart,
  MessageToolCallPart,
  ToolCallPauseReason,
} from '../../../shared/session/message'
import { changeItems } from '../change-items'
import { getApproval, isApprovalPauseReason } from './approvals'
import { getToolCallPause } from './pause-reasons'
import { findToolCallPart, getToolCallParts } from './tool-call-parts'

/** At the limit every call that has not run yet waits for the same decision. */
export function markToolCallPaused(
  parts: MessageContentPart[],
  toolCallId: string,
  pauseReason: ToolCallPauseReason,
): MessageContentPart[] {
  const named = findToolCallPart({ contentParts: parts }, toolCallId)
  const isPaused = (part: MessageToolCallPart) =>
    part === named || (pauseReason.type === 'tool_call_limit' && part.state === 'call')
  return changeItems(parts, part =>
    part.type === 'tool-call' && isPaused(part) ? { ...part, state: 'paused', pauseReason } : part,
  )
}

/** Marks the call of a pause error. Any other error is thrown again. */
export function applyPersistentToolCallPause<State extends { contentParts: MessageContentPart[] }>(
  state: State,
  error: unknown,
): State {
  const pause = getToolCallPause(error)
  if (!pause) throw error
  return { ...state, contentParts: markToolCallPaused(state.contentParts, pause.toolCallId, pause.pauseReason) }
}

/** The calls that "continue" or "stop" settles together with this one. */
export function findPausedToolCallLimitBatch(message: Message, toolCallId: string): MessageToolCallPart[] {
  const isAtLimit = (part: MessageToolCallPart) =>
    part.state === 'paused' && part.pauseReason?.type === 'tool_call_limit'
  const part = findToolCallPart(message, toolCallId)
  return part && isAtLimit(part) ? getToolCallParts(message).filter(isAtLimit) : []
}

/** The calls that are denied together with this one: those of the same step. */
export function findPausedApprovalBatch(message: Message, toolCallId: string): MessageToolCallPart[] {
  const part = findToolCallPart(message, toolCallId)
  if (!part || !awaitsApproval(part)) return []
  if (part.stepIndex === undefined) return [part]
  return getToolCallParts(message).filter(other => awaitsApproval(other) && other.stepIndex === part.stepIndex)
}

function awaitsApproval(part: MessageToolCallPart): boolean {
  return part.state === 'paused' && isApprovalPauseReason(part.pauseReason)
}

/** What a tool is told when it runs after a pause. */
export interface PausedToolCallExecutionContext {
  toolCallId: string
  approved: boolean
  abortSignal?: AbortSignal
  approvalWorkdir?: string
  approvalRetryOf?: string
  approvalDetails?: AppActionApprovalDetails
  /** What people read: the command, the file to be written, the words of an action. A stored chat may say anything there. */
  approvalPreview?: string
}

/** Approval holds for one call only, and with just what the user saw. */
export function createPausedToolCallExecutionContext(
  part: MessageToolCallPart,
  approvedToolCallId?: string,
  abortSignal?: AbortSignal,
): PausedToolCallExecutionContext {
  const approved = part.toolCallId === approvedToolCallId
  const context = { toolCallId: part.toolCallId, approved, ...(abortSignal && { abortSignal }) }
  const { pauseReason: reason } = part
  return approved && isApprovalPauseReason(reason) ? { ...context, ...getApproval(reason).tellTool?.(reason) } : context
}
