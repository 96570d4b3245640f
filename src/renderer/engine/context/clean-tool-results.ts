// Old tool results make room for newer messages: a model can call the tool again, or read the stored result.
import { cutText } from '../../../shared/cut-text'
import type { Message, MessageToolCallPart } from '../../../shared/session/message'
import { changeItems } from '../../core/change-items'

export type ToolCleanupMode = 'none' | 'stub-old-results'

const KEPT_ROUNDS = 2
export const STUB_ARGS_MAX_CHARS = 2000
export const STUB_ARGS_PREVIEW_CHARS = 500

export function applyToolCleanup(
  messages: Message[],
  mode: ToolCleanupMode,
  keptRounds = KEPT_ROUNDS,
  preservedIds: readonly string[] = [],
): Message[] {
  if (mode === 'none' || keptRounds < 0) return messages
  const start = findRecentRoundsStartIndex(messages, keptRounds)
  return changeItems(messages, (message, index) => {
    return index >= start || preservedIds.includes(message.id) ? message : stubToolResultParts(message)
  })
}

/** A round begins with the last user message before a reply. With fewer rounds than asked for, all is recent. */
export function findRecentRoundsStartIndex(messages: readonly Message[], rounds: number): number {
  if (rounds <= 0) return messages.length
  let remaining = rounds
  let isReplySeen = false
  return Math.max(
    0,
    messages.findLastIndex(({ role }) => {
      if (role === 'assistant') isReplySeen = true
      if (role !== 'user' || !isReplySeen) return false
      isReplySeen = false
      remaining -= 1
      return remaining === 0
    }),
  )
}

export function stubToolResultParts(message: Message): Message {
  const contentParts = changeItems(message.contentParts, part =>
    part.type === 'tool-call' && part.state === 'result' ? stubToolResultPart(part) : part,
  )
  return contentParts === message.contentParts ? message : { ...message, contentParts }
}

export function stubToolResultPart({ resultStorageKey, ...part }: MessageToolCallPart): MessageToolCallPart {
  const args = serializeArgsLength(part.args)
  const isLong = args !== null && args.length > STUB_ARGS_MAX_CHARS
  return {
    ...part,
    args: isLong
      ? {
          _cleared: true,
          preview: cutText(args, STUB_ARGS_PREVIEW_CHARS),
          note: 'Args truncated together with the cleared result.',
        }
      : part.args,
    result: resultStorageKey
      ? {
          _cleared: true,
          fullResultFileKey: resultStorageKey,
          note: 'Old tool result cleared to save context space. Use the read_file tool with fullResultFileKey to re-read it if needed.',
        }
      : {
          _cleared: true,
          note: 'Old tool result cleared to save context space. Call the tool again if this result is needed.',
        },
  }
}

/** The text whose length counts; null for arguments that stay whole. */
export function serializeArgsLength(args: unknown): string | null {
  if (typeof args === 'string') return args
  try {
    return args === null ? null : (JSON.stringify(args) ?? null)
  } catch {
    return null // Circular arguments can't be cut.
  }
}
