// Closes what was running when the user stopped a reply. Durations end at that moment, not when the stream closed.
import type { Message, MessageContentPart, MessageToolCallPart } from '../../../shared/session/message'
import { updateToolCallParts } from '../pauses/tool-call-parts'
import { finalizeReasoningDuration } from './streaming'

const COMMAND_TOOLS: ReadonlySet<string> = new Set(['user_exec', 'code_execution'])
/** As a shell reports a command that was interrupted. */
const INTERRUPTED_EXIT_CODE = 130

export function finishAbortedGeneration(
  message: Message,
  parts: MessageContentPart[],
  stoppedAt = Date.now(),
): Message {
  const runningIds = parts.flatMap(part => (part.type === 'tool-call' && part.state === 'call' ? part.toolCallId : []))
  const contentParts = parts.map(part =>
    part.type === 'reasoning' ? finalizeReasoningDuration(part, stoppedAt) : part,
  )
  const finished: Message = { ...message, generating: false, contentParts, status: [], finishReason: 'canceled' }
  return cancelRunningToolCallBatch(finished, new Set(runningIds), stoppedAt)
}

export function cancelRunningToolCallBatch(
  message: Message,
  toolCallIds: ReadonlySet<string>,
  stoppedAt = Date.now(),
): Message {
  return updateToolCallParts(
    message,
    part => part.state === 'call' && toolCallIds.has(part.toolCallId),
    part => cancelToolCall(part, stoppedAt),
  )
}

function cancelToolCall(part: MessageToolCallPart, stoppedAt: number): MessageToolCallPart {
  const { pauseReason, resultStorageKey, resultImageStorageKey, resultImageMediaType, ...call } = part
  const duration = call.startTime === undefined ? undefined : stoppedAt - call.startTime
  if (COMMAND_TOOLS.has(part.toolName)) {
    const result = { success: false, exitCode: INTERRUPTED_EXIT_CODE, stdout: '', stderr: '', cancelled: true }
    return { ...call, state: 'result', result, duration }
  }
  return { ...call, state: 'error', result: { error: 'Tool execution stopped by user.', cancelled: true }, duration }
}
