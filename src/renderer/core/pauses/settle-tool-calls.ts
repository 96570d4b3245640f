// What becomes of tool calls when people have decided.
import type { Message, MessageToolCallPart } from '../../../shared/session/message'
import { getApproval, isApprovalPauseReason } from './approvals'
import { findPausedApprovalBatch, findPausedToolCallLimitBatch } from './paused-tool-calls'
import { updateToolCallParts } from './tool-call-parts'

/** Refuses a call that waits for approval, and those of its step with it. */
export function denyToolCalls(message: Message, denied: MessageToolCallPart): Message {
  const batch = new Set(findPausedApprovalBatch(message, denied.toolCallId))
  const { pauseReason } = denied
  const result = isApprovalPauseReason(pauseReason) ? getApproval(pauseReason).denial : undefined
  return updateToolCallParts(
    message,
    part => batch.has(part),
    ({ pauseReason: _, startTime: __, duration: ___, ...part }) => ({
      ...part,
      state: 'error',
      result: part.toolCallId === denied.toolCallId ? result : { error: 'Approval denied by user.' },
    }),
  )
}

/** Ends the calls that wait at the limit. */
export function stopToolCalls(message: Message, stopped: MessageToolCallPart): Message {
  const batch = new Set(findCallsToContinue(message, stopped))
  return updateToolCallParts(
    message,
    part => batch.has(part),
    ({ pauseReason: _, ...part }) => ({
      ...part,
      state: 'error',
      result: { error: 'Tool execution stopped by user.' },
    }),
  )
}

/** An approval is for one call; at the limit all go on together. */
export function findCallsToContinue(message: Message, part: MessageToolCallPart): MessageToolCallPart[] {
  const atLimit = findPausedToolCallLimitBatch(message, part.toolCallId)
  return atLimit.length > 0 ? atLimit : [part]
}

/** They run from now on, and have nothing of an earlier attempt. */
export function beginToolCalls(
  message: Message,
  parts: readonly MessageToolCallPart[],
  startTime = Date.now(),
): Message {
  const begun = new Set(parts)
  return updateToolCallParts(
    message,
    part => begun.has(part),
    ({ type, toolCallId, toolName, args, providerMetadata, providerExecuted, stepIndex, pauseReason }) => ({
      ...{ type, toolCallId, toolName, args, providerMetadata, providerExecuted, stepIndex },
      state: 'call',
      startTime,
      ...(isApprovalPauseReason(pauseReason) && getApproval(pauseReason).staysWhileRunning && { pauseReason }),
    }),
  )
}
