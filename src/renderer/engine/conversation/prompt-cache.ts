// Services keep the beginning of a long conversation, so that the next reply comes sooner and costs less. Whatever
// changes that beginning is worth a question where an agent has gathered much.
import type { Message, MessageContentPart } from '../../../shared/session/message'
import type { SessionMode } from '../actions/session-mode'
import { type ContextSelection, selectContextMessages } from '../context/select-context'

/** From so many characters on a conversation counts as long, also without tool calls. */
export const PROMPT_CACHE_CONFIRM_MIN_CHARS = 4000
const CHARACTERS_OF_PICTURE = 7

/** Whether a service is likely to keep what a model sees of these messages. */
export function shouldConfirmPromptCacheBreak(
  mode: SessionMode,
  messages: readonly Message[],
  selection?: ContextSelection,
): boolean {
  if (mode !== 'work') return false
  const context = selectSentMessages(messages, selection)
  if (context.some(({ isSummary }) => isSummary)) return true
  const wasAsked = [...context, findRunningReply(messages)].some(message => message?.role === 'assistant')
  const parts = context.flatMap(({ role, contentParts }) => (role === 'system' ? [] : contentParts))
  const length = parts.reduce((sum, part) => sum + countCharacters(part), 0)
  return wasAsked && (length >= PROMPT_CACHE_CONFIRM_MIN_CHARS || parts.some(({ type }) => type === 'tool-call'))
}

/**
 * Removing the end of a conversation leaves its beginning, and so does removing what the model no longer sees. But a summary
 * goes with the last message that it covers, and all that it stood for comes back.
 */
export function shouldConfirmPromptCacheBreakForDelete(
  mode: SessionMode,
  messages: readonly Message[],
  messageId: string,
  selection?: ContextSelection,
): boolean {
  const last = messages.findLast(({ isForkMarker, isSummary }) => !isForkMarker && !isSummary)
  if (!shouldConfirmPromptCacheBreak(mode, messages, selection)) return false
  const sent = selectSentMessages(messages, selection)
  const remaining = selectSentMessages(
    messages.filter(({ id }) => id !== messageId),
    selection,
  )
  if (last?.id === messageId) return remaining.find(isSummary)?.id !== sent.find(isSummary)?.id
  return sent.length !== remaining.length || sent.some(({ id }, index) => id !== remaining[index]?.id)
}

const isSummary = (message: Message) => message.isSummary

/** What the last request was made of: a reply that is still being written was asked for with the messages before it. */
function selectSentMessages(messages: readonly Message[], selection?: ContextSelection): Message[] {
  const running = findRunningReply(messages)
  return selectContextMessages(running ? messages.slice(0, messages.indexOf(running)) : messages, selection)
}

function findRunningReply(messages: readonly Message[]): Message | undefined {
  return messages.findLast(({ role, generating, isForkMarker }) => role === 'assistant' && generating && !isForkMarker)
}

function countCharacters(part: MessageContentPart): number {
  if (part.type === 'text' || part.type === 'reasoning') return part.text.length
  return part.type === 'image' ? CHARACTERS_OF_PICTURE : 0
}
