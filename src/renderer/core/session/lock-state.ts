// What a chat is busy with, and what the input box offers meanwhile.
import type { SessionType } from '../../../shared/session/session'

export interface SessionLockState {
  /** Replies that can be stopped. */
  generatingReplyCount: number
  /** Also one that can't be stopped. */
  anyReplyGenerating: boolean
  compactionRunning: boolean
  /** A paused tool call waits for the user. */
  awaitingPauseDecision: boolean
}

/** Also the state when no chat is open. */
export const IDLE_SESSION_LOCK_STATE: SessionLockState = {
  generatingReplyCount: 0,
  anyReplyGenerating: false,
  compactionRunning: false,
  awaitingPauseDecision: false,
}

export type SessionBlockReason = 'generating' | 'message-streaming' | 'compaction' | 'awaiting-pause-decision'
export type SessionActionGate = { allowed: true } | { allowed: false; reason: SessionBlockReason }

export const ALLOWED: SessionActionGate = { allowed: true }

export function blocked(reason: SessionBlockReason): SessionActionGate {
  return { allowed: false, reason }
}

export function isGenerationLocked(state: SessionLockState): boolean {
  return state.generatingReplyCount > 0
}

export function sessionLockStatesEqual(one: SessionLockState, other: SessionLockState): boolean {
  return (
    one.generatingReplyCount === other.generatingReplyCount &&
    one.anyReplyGenerating === other.anyReplyGenerating &&
    one.compactionRunning === other.compactionRunning &&
    one.awaitingPauseDecision === other.awaitingPauseDecision
  )
}

export interface SubmitAvailability {
  control: 'send' | 'stop'
  blockReason?: 'compaction' | 'awaiting-pause-decision'
}

export function getSubmitAvailability(state: SessionLockState): SubmitAvailability {
  const control = state.anyReplyGenerating ? 'stop' : 'send'
  if (state.compactionRunning) return { control, blockReason: 'compaction' }
  return state.awaitingPauseDecision ? { control, blockReason: 'awaiting-pause-decision' } : { control }
}

/** A reply has its own stop button only while others run beside it. */
export function shouldShowConcurrentReplyStop(reply: {
  allowStop: boolean
  cancellable: boolean
  generatingReplyCount: number
  sessionType: SessionType | undefined
}): boolean {
  return reply.allowStop && reply.cancellable && reply.generatingReplyCount > 1 && reply.sessionType !== 'picture'
}
