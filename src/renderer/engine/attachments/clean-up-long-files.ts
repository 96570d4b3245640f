// Finds the indexes of long files that nobody can search any more, because their chat or message is gone.

import type { LongFileOwner, MaintenanceRequest, MaintenanceResult } from '../../../shared/long-files/requests'
import type { MessageFile } from '../../../shared/session/message'
import { collectAttachmentOwnershipClaims } from '../../core/session/long-file-owners'
import { getReachableSessionMessages } from '../../core/session/reachable-messages'
import { rendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { sessionStartupRecovery } from '../../platform/ui-state/session-startup-recovery'

const ORPHAN_CLEANUP_INTERVAL_MS = 30 * 60_000
/** After a start the first screen comes first. */
const FIRST_PASS_MS = 10_000

const log = getLogger('session-attachment-rag-maintenance')

/** Of messages that are in no chat yet. */
export type ListWaitingFiles = () => readonly Pick<MessageFile, 'sessionAttachmentId'>[]

export function initSessionAttachmentRagMaintenance(listWaitingFiles: ListWaitingFiles): void {
  const run = () =>
    runSessionAttachmentRagMaintenancePass(listWaitingFiles).catch(error =>
      log.warn('Indexes that nobody needs were not looked for:', error),
    )
  setTimeout(run, FIRST_PASS_MS)
  setInterval(run, ORPHAN_CLEANUP_INTERVAL_MS)
}

export async function runSessionAttachmentRagMaintenancePass(
  listWaitingFiles: ListWaitingFiles,
): Promise<MaintenanceResult | undefined> {
  const controller = platform.getSessionAttachmentRagController()
  const scope = await collectMaintenanceScope(listWaitingFiles)
  if (!scope) return undefined
  const result = await controller.runMaintenance(scope)
  const { canceledPurgedCount, orphanDeletedIds } = result
  if (canceledPurgedCount + orphanDeletedIds.length > 0) {
    log.info(`Completed pass: canceledPurged=${canceledPurgedCount}, orphanDeleted=${orphanDeletedIds.length}`)
  }
  return result
}

/** Only chats that have long files are read, and none into the cache. One that can't, or must not, be read ends the pass. */
async function collectMaintenanceScope(listWaitingFiles: ListWaitingFiles): Promise<MaintenanceRequest | undefined> {
  const scanStartedAt = Date.now()
  const owners = await platform.getSessionAttachmentRagController().listOwners()
  if (owners.length === 0) return undefined
  // First these: a message that goes out meanwhile is then found in its chat.
  const waiting = new Set(listWaitingFiles().map(({ sessionAttachmentId }) => sessionAttachmentId))
  const live = owners.filter(({ attachmentId }) => waiting.has(attachmentId))
  const sessionIds = new Set(live.map(({ sessionId }) => sessionId))
  const messageIds = new Set(live.map(({ messageId }) => messageId))
  const attachmentReferences: LongFileOwner[] = []
  const ownerIds = new Set(owners.map(({ sessionId }) => sessionId))
  if ([...ownerIds].some(id => sessionStartupRecovery.isRecoveryRequired(id))) return undefined
  for (const id of ownerIds) {
    const session = await rendererApplication.sessions.getSession(id)
    if (!session) continue
    sessionIds.add(id)
    const messages = getReachableSessionMessages(session)
    for (const message of messages) messageIds.add(message.id)
    attachmentReferences.push(...collectAttachmentOwnershipClaims(id, messages))
  }
  return { sessionIds: [...sessionIds], messageIds: [...messageIds], attachmentReferences, scanStartedAt }
}
