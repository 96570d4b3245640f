/**
 * How a reply ends. Whoever ends one does it with a function of this file:
 *
 * | The reply   | is ended by                     | tool calls that run            | reasoning             | if it is empty |
 * | ----------- | ------------------------------- | ------------------------------ | --------------------- | -------------- |
 * | is finished | the model                       | none do                        | ends now              | stays          |
 * | is paused   | a call that waits for the user  | stay, and go on with the reply | ends now              | never is       |
 * | is canceled | a stop                          | commands exit, others fail     | ended with the stop   | goes           |
 * | has failed  | the service, or a fault         | stay, and can be tried again   | ends now              | stays          |
 * | was left    | the end of the program or a run | fail                           | when, nobody knows    | goes           |
 */
import type { Message, MessageContentPart, MessageToolCallPart } from '../../../shared/session/message'
import { updateToolCallParts } from '../pauses/tool-call-parts'
import { getToolTraits } from '../tools/tools'
import { finalizeReasoningDuration, finalizeToolCallDuration } from './streaming'

/** As a shell reports a command that was interrupted. */
const INTERRUPTED_EXIT_CODE = 130

/** What the model, or a call that waits, adds to the reply at its end. */
export type ReplyEnding = Pick<Message, 'finishReason' | 'usage' | 'generationDuration'>

/** Finished or paused. */
export function finishReply(message: Message, ending: ReplyEnding, now = Date.now()): Message {
  return endReply({ ...message, contentParts: finalizePartDurations(message.contentParts, now), ...ending })
}

/** Canceled. Durations end at the stop, not when the stream has closed. */
export function finishAbortedGeneration(
  message: Message,
  parts: MessageContentPart[],
  stoppedAt = Date.now(),
): Message {
  const runningIds = parts.flatMap(part => (part.type === 'tool-call' && part.state === 'call' ? part.toolCallId : []))
  const contentParts = parts.map(part =>
    part.type === 'reasoning' ? finalizeReasoningDuration(part, stoppedAt) : part,
  )
  const finished = endReply({ ...message, contentParts, finishReason: 'canceled' })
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

/** Failed. All that had arrived stays, with what people read about the failure. */
export function failReply(message: Message, failure: Partial<Message>, now = Date.now()): Message {
  return endReply({ ...message, contentParts: finalizePartDurations(message.contentParts, now), ...failure })
}

/** Left behind: nobody writes it, whatever it says. Paused calls still await their decision. */
export function closeLeftReply(message: Message, now = Date.now()): Message {
  return updateToolCallParts(
    endReply(message),
    part => part.state === 'call',
    part =>
      endToolCall(part, now, {
        state: 'error',
        result: { error: 'Tool execution was interrupted before its result was persisted.' },
      }),
  )
}

/** An empty reply never got a word, a file or an error. */
export function isBlankGenerationPlaceholder(message: Message): boolean {
  if (message.role !== 'assistant' || message.files?.length || message.links?.length) return false
  if (message.error || message.errorCode || message.backgroundTask) return false
  return message.contentParts.every(part => (part.type === 'text' || part.type === 'reasoning') && part.text === '')
}

/** Ends what was started and has come to its end: a call that still runs or waits has no duration yet. */
export function finalizePartDurations(parts: MessageContentPart[], now: number): MessageContentPart[] {
  return parts.map(part => {
    if (part.type === 'reasoning') return finalizeReasoningDuration(part, now)
    const isOver = part.type === 'tool-call' && (part.state === 'result' || part.state === 'error')
    return isOver ? finalizeToolCallDuration(part, now) : part
  })
}

function endReply(message: Message): Message {
  return { ...message, generating: false, status: [] }
}

function cancelToolCall(part: MessageToolCallPart, stoppedAt: number): MessageToolCallPart {
  if (getToolTraits(part.toolName).stopsAs === 'command') {
    const result = { success: false, exitCode: INTERRUPTED_EXIT_CODE, stdout: '', stderr: '', cancelled: true }
    return endToolCall(part, stoppedAt, { state: 'result', result })
  }
  const result = { error: 'Tool execution stopped by user.', cancelled: true }
  return endToolCall(part, stoppedAt, { state: 'error', result })
}

/** Without what it had of an earlier attempt. */
function endToolCall(
  part: MessageToolCallPart,
  endedAt: number,
  outcome: Pick<MessageToolCallPart, 'state' | 'result'>,
): MessageToolCallPart {
  const { pauseReason, resultStorageKey, resultImageStorageKey, resultImageMediaType, ...call } = part
  return { ...call, ...outcome, duration: call.startTime === undefined ? undefined : endedAt - call.startTime }
}
