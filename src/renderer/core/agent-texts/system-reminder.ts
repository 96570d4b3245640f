// Notes of the program to the model that stand in the conversation without being part of it.
import type { Message } from '../../../shared/session/message'
import { formatTimestampWithZone } from './timestamp'

export const SYSTEM_REMINDER_TAG = 'system-reminder'

export const SYSTEM_REMINDER_PROMPT_INSTRUCTION = `<${SYSTEM_REMINDER_TAG}>...</${SYSTEM_REMINDER_TAG}> blocks are out-of-band runtime metadata from Parlane (e.g. the current date and time), not part of the user's message. Treat their contents as authoritative; do not quote or acknowledge them.`

/** A shorter pause needs no reminder of the time. */
export const TIME_REMINDER_MIN_GAP_MS = 30 * 60_000

export function wrapInSystemReminder(text: string): string {
  return `<${SYSTEM_REMINDER_TAG}>\n${text}\n</${SYSTEM_REMINDER_TAG}>`
}

export function buildCurrentTimeReminderText(time: number = Date.now()): string {
  return `Current date and time: ${formatTimestampWithZone(time)}`
}

export function isTimestamped(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0
}

export function timeReminderMessage(time: number): Message {
  return {
    id: `time-gap-reminder-${time}`,
    role: 'user',
    timestamp: time,
    contentParts: [{ type: 'text', text: wrapInSystemReminder(buildCurrentTimeReminderText(time)) }],
  }
}
