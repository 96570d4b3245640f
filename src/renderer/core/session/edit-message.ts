import type { Message, MessageRole } from '../../../shared/session/message'
import { getVisibleTextPartIndexes } from './message-text'

/** What people changed in a message, so that all else stays as it is stored by then. */
export interface MessageEdit {
  role: MessageRole
  /** By their place among the texts that people see. */
  texts: ReadonlyMap<number, string>
  /** Others may have written a part of them. */
  isToldByOthers: boolean
}

/** A text that the message lacks comes behind all its parts. */
export function applyMessageEdit(message: Message, { role, texts, isToldByOthers }: MessageEdit): Message {
  const contentParts = [...message.contentParts]
  const indexes = getVisibleTextPartIndexes(contentParts)
  for (const [place, text] of texts) contentParts[indexes[place] ?? contentParts.length] = { type: 'text', text }
  return { ...message, role, contentParts, ...(isToldByOthers && { isToldByOthers }) }
}
