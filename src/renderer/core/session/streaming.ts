// What the streaming of a reply goes by: when it is stored, how long its parts took, how its tool inputs are read.
import type { MessageReasoningPart, MessageStatusEntry, MessageToolCallPart } from '../../../shared/session/message'
import { getStringValue } from './text-values'

/** A streaming reply is stored at least this often. */
export const STREAM_PERSIST_INTERVAL_MS = 2000

/** Of a tool result with more characters only a preview stays in the message. */
export const TOOL_RESULT_SIZE_LIMIT = 30_000
export const TOOL_RESULT_PREVIEW_LENGTH = 1500

/** So many of the latest pictures from tool results are sent to a model as pictures. */
export const DEFAULT_TOOL_RESULT_IMAGE_INLINE_LIMIT = 5

/** The progress of a tool input is shown only once it takes long and is large. */
export const PREPARING_PROGRESS_MIN_DURATION_MS = 800
export const PREPARING_PROGRESS_MIN_LINES = 10
export const PREPARING_PROGRESS_MIN_SIZE_KB = 1

/**
 * A tool call is on disk before its tool runs, and what it gave back as soon as it is there: it may have been paid for.
 * All else can wait for the interval.
 */
export function shouldPersistStreamingChunk(chunkType: string, sinceLastMs: number, intervalMs: number): boolean {
  return chunkType === 'tool-call' || chunkType === 'tool-result' || sinceLastMs >= intervalMs
}

export const finalizeReasoningDuration = finalizeDuration<MessageReasoningPart>
export const finalizeToolCallDuration = finalizeDuration<MessageToolCallPart>

/** Ends a part that was started; a duration once set stays. */
function finalizeDuration<Part extends { startTime?: number; duration?: number }>(part: Part, time = Date.now()): Part {
  if (part.startTime === undefined || part.duration !== undefined) return part
  return { ...part, duration: time - part.startTime }
}

/** A stop carries its time as the abort reason, any other abort a text. */
export function getAbortStoppedAt(signal: AbortSignal, fallback: number): number {
  return isStopped(signal) ? signal.reason : fallback
}

/** Whether the user wanted the end of the reply, and not only of what it belongs to. */
export function isStopped(signal: AbortSignal): boolean {
  return typeof signal.reason === 'number'
}

// Providers name the fields of tool inputs differently.

export function getToolInputId(chunk: Readonly<Record<string, unknown>>): string | undefined {
  return getStringValue(chunk, 'toolCallId') ?? getStringValue(chunk, 'id')
}

export function getToolInputDelta(chunk: Readonly<Record<string, unknown>>): string {
  return getStringValue(chunk, 'inputTextDelta') ?? getStringValue(chunk, 'delta') ?? ''
}

export type PreparingProgress = NonNullable<Extract<MessageStatusEntry, { type: 'preparing_tool_call' }>['progress']>

export function isSamePreparingProgress(one?: PreparingProgress, other?: PreparingProgress): boolean {
  return one?.kind === other?.kind && one?.value === other?.value
}
