import { clearSessionActivity } from '../engine/actions/session-activity'
import { clearQueue } from '../engine/queue/message-queue'
import type { RendererApplication } from '../platform/application'
import { platform } from '../platform/desktop/platform'
import { getLogger } from '../platform/logging/logger'
import { cleanupSessionAtomCache } from '../platform/ui-state/drafts'
import { uiStore } from '../platform/ui-state/ui-store'
import { clearScrollPositionCache } from '../ui/chat/conversation/message-list/scroll-positions'

const log = getLogger('deleted-chats')

/** All that a deleted chat would leave behind, but its messages: these go with their record. */
export function cleanupDeletedSessionRuntimeState(
  sessionId: string,
  { generationRuntime }: Pick<RendererApplication, 'generationRuntime'>,
): void {
  // Its replies, and their stops
  generationRuntime.forgetSession(sessionId, 'session-deleted')
  clearQueue(sessionId)

  // What the screen remembers
  const { clearSessionWebBrowsing, removeSessionKnowledgeBase, clearSessionAgentMode } = uiStore.getState()
  clearSessionWebBrowsing(sessionId)
  removeSessionKnowledgeBase(sessionId)
  clearSessionAgentMode(sessionId)
  cleanupSessionAtomCache(sessionId)
  clearScrollPositionCache(sessionId)
  clearSessionActivity(sessionId)

  // What runs in its room, what that has handed over, and the indexes of its long files
  for (const cleared of [
    platform.sandboxReset({ sessionId }),
    platform.sandboxRemoveArtifacts(sessionId),
    platform.getSessionAttachmentRagController().deleteSessionAttachments(sessionId),
  ])
    cleared.catch(error => log.warn('Something of a deleted chat stays on the disk:', error))
}
