/*
 * Changes the messages of a session by building new objects, and hands back the very same session
 * when nothing differs, so that callers can tell by identity whether there was a change.
 */
import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { findMessagePlace, patchMessageList } from './lookup'
import { changeMessage } from './message-list'
import { requireSession } from './session-errors'

export type MessagePatch = Partial<Message> | ((message: Message) => Partial<Message>)

/** Lays fields over a message, wherever it stands. A field that the patch names without a value is cleared. */
export function applyMessageUpdate(
  session: Session | null | undefined,
  sessionId: string,
  messageId: string,
  patch: MessagePatch,
): Session {
  const current = requireSession(session, sessionId)
  const found = findMessagePlace(current, messageId)
  // An unknown message id is no error: the session comes back as it was.
  if (!found) return current
  const messages = changeMessage(found.list, messageId, message =>
    layOver(message, typeof patch === 'function' ? patch(message) : patch),
  )
  return messages === found.list ? current : { ...current, ...patchMessageList(current, found.place, messages) }
}

export type MessageListReplacement = readonly (Message | null | undefined)[]

/** Replaces the main list, leaving out its gaps. */
export function applyMessagesReplace(
  session: Session | null | undefined,
  sessionId: string,
  replacement: MessageListReplacement | ((messages: Message[]) => MessageListReplacement),
): Session {
  const current = requireSession(session, sessionId)
  const next = typeof replacement === 'function' ? replacement(current.messages) : replacement
  // Only identity is compared. A callback that alters the given array in place and returns it
  // therefore counts as no change; it has to return a new one.
  return next === current.messages ? current : { ...current, messages: next.filter(message => message != null) }
}

function layOver(message: Message, patch: Partial<Message>): Message {
  const fields: Readonly<Record<string, unknown>> = message
  // Values are compared by identity, so a new array with equal contents counts as a change. A name
  // with the value undefined does so only if the message held something there.
  const changes = Object.entries(patch).some(([name, value]) => value !== fields[name])
  return changes ? { ...message, ...patch } : message
}
