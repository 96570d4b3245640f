import type { LongFileOwner, MaintenanceRequest } from '../../../shared/long-files/requests'

/** What becomes of long files: those whose message is gone go to the first live one that names them, or are deleted. */
export function planOrphanCleanup(
  files: readonly LongFileOwner[],
  { sessionIds, messageIds, attachmentReferences = [] }: MaintenanceRequest,
): { repairs: LongFileOwner[]; deleteIds: number[] } {
  const sessions = new Set(sessionIds)
  const messages = new Set(messageIds)
  const isLive = ({ sessionId, messageId }: LongFileOwner) => sessions.has(sessionId) && messages.has(messageId)
  const heirs = new Map<number, LongFileOwner>()
  for (const reference of attachmentReferences) {
    if (!heirs.has(reference.attachmentId) && isLive(reference)) heirs.set(reference.attachmentId, reference)
  }
  const orphans = files.filter(file => !isLive(file))
  return {
    repairs: orphans.flatMap(({ attachmentId }) => heirs.get(attachmentId) ?? []),
    deleteIds: orphans.filter(({ attachmentId }) => !heirs.has(attachmentId)).map(({ attachmentId }) => attachmentId),
  }
}
