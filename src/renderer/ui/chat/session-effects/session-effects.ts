// What follows for the page when chats change or go.
import type { SessionEvent } from '../../../core/session/session-events'
import { clearSessionActivity } from '../../../engine/actions/session-activity'
import { clearQueue } from '../../../engine/queue/message-queue'
import { askForText } from '../../../engine/sessions/ask-for-text'
import { SessionNamingService } from '../../../engine/sessions/session-naming-service'
import type { RendererApplication } from '../../../platform/application'
import { reportError } from '../../../platform/crash-reports/report-error'
import { cleanupSessionAtomCache } from '../../../platform/ui-state/drafts'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { clearScrollPositionCache } from '../message-list/scroll-positions'

/** From here on chats get their names, and those that are deleted leave nothing behind. The returned function ends that. */
export function registerSessionUiEffects(application: RendererApplication): () => void {
  // Taken from the application once; the naming service and the event handler below share them.
  const { generationRuntime, sessionEvents, sessionQueryBridge, sessions, settings } = application
  const naming = new SessionNamingService({
    sessions: {
      // Wrapped in a function so that the method is still called on its own object; handed over
      // bare it would lose its this.
      getSession: id => sessionQueryBridge.getSession(id),
      updateSessionWithMessages: (...change) => sessions.updateSessionWithMessages(...change),
    },
    settings,
    askForText,
    reportUnexpectedError: error => reportError(error, { domain: 'ai-generation', operation: 'generate_session_name' }),
  })

  return sessionEvents.subscribe((event: SessionEvent) => {
    // An update without meta, or one of a hidden session, never gets as far as the naming service.
    if (event.type === 'session-updated' && event.meta && !event.session.hidden) naming.syncAutoTitle(event.session)
    // Stopping goes with the announcement and clearing with the deletion itself, so a chat whose
    // deletion is announced but does not happen loses its running reply and still keeps its queue
    // and scroll position.
    if (event.type === 'session-will-delete') {
      for (const id of event.ids) generationRuntime.abort(id, undefined, 'session-deleted')
    }
    if (event.type === 'session-deleted') {
      for (const id of event.ids) {
        naming.clearSessionState(id)
        cleanupDeletedSessionRuntimeState(id)
      }
    }
  })
}

/**
 * These places each hold something under the session id, so a new per-session store needs its own
 * line here. getState reads the actions directly, because this runs from an event and not in a
 * component, where a hook could be used.
 */
function cleanupDeletedSessionRuntimeState(sessionId: string): void {
  const { clearSessionWebBrowsing, removeSessionKnowledgeBase, clearSessionAgentMode } = uiStore.getState()
  clearSessionWebBrowsing(sessionId)
  removeSessionKnowledgeBase(sessionId)
  clearSessionAgentMode(sessionId)
  cleanupSessionAtomCache(sessionId)
  clearScrollPositionCache(sessionId)
  clearSessionActivity(sessionId)
  clearQueue(sessionId)
}
