/*
 * Walks the messages once with an anchor, the latest time seen so far, and puts a reminder behind
 * a user's message that comes minGapMs or more after it. A last check compares the anchor with
 * now.
 */
import type { Message } from '../../../shared/session/message'
import { isTimestamped, TIME_REMINDER_MIN_GAP_MS, timeReminderMessage } from '../../core/agent-texts/system-reminder'

export interface TimeGapOptions {
  minGapMs?: number
  now?: number
  /** When the model was last told the time. */
  anchorTimestamp?: number
}

/** Tells the model the time again wherever the conversation has paused. */
export function insertTimeGapReminders(
  messages: readonly Message[],
  { minGapMs = TIME_REMINDER_MIN_GAP_MS, now = Date.now(), anchorTimestamp }: TimeGapOptions = {},
): Message[] {
  let anchor = isTimestamped(anchorTimestamp) ? anchorTimestamp : undefined
  const timed = messages.flatMap(message => {
    const { role, timestamp, isSummary, isForkMarker } = message
    // These pass through without moving the anchor, so a late system message can't hide a pause.
    if (role === 'system' || isSummary || isForkMarker || !isTimestamped(timestamp)) return message
    const hasPaused = role === 'user' && anchor !== undefined && timestamp - anchor >= minGapMs
    // The maximum keeps an out-of-order, older message from setting the anchor back and making up
    // a pause.
    anchor = Math.max(anchor ?? timestamp, timestamp)
    return hasPaused ? [message, timeReminderMessage(timestamp)] : message
  })
  return anchor !== undefined && now - anchor >= minGapMs ? [...timed, timeReminderMessage(now)] : timed
}
