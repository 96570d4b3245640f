// Which message the index of a long file belongs to.
import type { LongFileOwner } from '../../../shared/long-files/requests'
import { resetRagState } from '../../../shared/session/long-file-state'
import type { Message } from '../../../shared/session/message'
import { changeItems } from '../change-items'

export interface AttachmentOwnershipTransfer {
  attachmentId: number
  messageId: string
}

/**
 * A long file belongs to one message and is deleted with it. Gives those of the removed messages to the first
 * remaining message that refers to them too.
 */
export function planAttachmentOwnershipTransfers(
  removed: readonly Message[],
  remaining: readonly Message[],
): AttachmentOwnershipTransfer[] {
  const orphans = new Set(removed.flatMap(attachmentIds))
  if (orphans.size === 0) return []
  const removedIds = new Set(removed.map(message => message.id))
  const transfers: AttachmentOwnershipTransfer[] = []
  for (const message of remaining) {
    if (removedIds.has(message.id)) continue
    for (const attachmentId of attachmentIds(message)) {
      if (orphans.delete(attachmentId)) transfers.push({ attachmentId, messageId: message.id })
    }
  }
  return transfers
}

/** Each long file that the messages name, with the first one that does. */
export function collectAttachmentOwnershipClaims(sessionId: string, messages: readonly Message[]): LongFileOwner[] {
  const claims = new Map<number, LongFileOwner>()
  for (const message of messages) {
    for (const attachmentId of attachmentIds(message)) {
      if (!claims.has(attachmentId)) claims.set(attachmentId, { attachmentId, sessionId, messageId: message.id })
    }
  }
  return [...claims.values()]
}

/** For a copy of the message in another chat: indexes stay with the chat that they were made for. */
export function withoutIndexes(message: Message): Message {
  const files = message.files && changeItems(message.files, resetRagState)
  return files === message.files ? message : { ...message, files }
}

function attachmentIds(message: Message): number[] {
  return message.files?.flatMap(file => file.sessionAttachmentId ?? []) ?? []
}
