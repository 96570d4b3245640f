import type { Message } from '../../../shared/session/message'

export interface AttachmentOwnershipTransfer {
  attachmentId: number
  messageId: string
}

/**
 * An indexed attachment belongs to one message and is deleted with it. Gives those of the removed messages to the first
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

function attachmentIds(message: Message): number[] {
  return message.files?.flatMap(file => file.sessionAttachmentId ?? []) ?? []
}
