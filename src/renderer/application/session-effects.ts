// What follows for the page when chats change or go.
import { getDefaultStore } from 'jotai'
import type { Session } from '../../shared/session/session'
import { getReachableSessionMessages } from '../core/session/reachable-messages'
import type { SessionEvent } from '../core/session/session-events'
import { refreshSessionAttachmentStatuses } from '../engine/attachments/long-files'
import { askForText } from '../engine/sessions/ask-for-text'
import { SessionNamingService } from '../engine/sessions/session-naming-service'
import type { RendererApplication } from '../platform/application'
import { reportError } from '../platform/crash-reports/report-error'
import { currentSessionIdAtom } from '../platform/ui-state/current-session'
import { sessionStartupRecovery } from '../platform/ui-state/session-startup-recovery'
import { cleanupDeletedSessionRuntimeState } from './deleted-chats'

/** From here on chats get their names, and those that are deleted leave nothing behind. The returned function ends that. */
export function registerSessionUiEffects(application: RendererApplication): () => void {
  const { generationRuntime, sessionEvents, sessionQueryBridge, sessions, settings } = application
  const naming = new SessionNamingService({
    sessions: {
      getSession: id => sessionQueryBridge.getSession(id),
      updateSessionWithMessages: (...change) => sessions.updateSessionWithMessages(...change),
    },
    settings,
    askForText,
    reportUnexpectedError: error => reportError(error, { domain: 'ai-generation', operation: 'generate_session_name' }),
  })

  /** A chat that got no name when it began, as without a network, gets one when people come back to it. */
  const nameOpened = async () => {
    const id = getDefaultStore().get(currentSessionIdAtom)
    const session = id === null ? null : await sessionQueryBridge.getSession(id).catch(() => null) // The page tells.
    if (session && !session.hidden) naming.syncAutoTitle(session)
  }
  const stopWatching = getDefaultStore().sub(currentSessionIdAtom, nameOpened)

  const stopListening = sessionEvents.subscribe((event: SessionEvent) => {
    if (event.type === 'session-updated' && event.meta && !event.session.hidden) naming.syncAutoTitle(event.session)
    // A copied chat has indexes of its own, so that it keeps its long files whatever becomes of the other one.
    if (event.type === 'session-created') indexFiles(event.session)
    if (event.type === 'session-will-delete') {
      for (const id of event.ids) generationRuntime.abort(id, undefined, 'session-deleted')
    }
    if (event.type === 'session-deleted') {
      sessionStartupRecovery.forget(event.ids)
      for (const id of event.ids) {
        naming.clearSessionState(id)
        cleanupDeletedSessionRuntimeState(id, application)
      }
    }
  })
  return () => {
    stopWatching()
    stopListening()
  }
}

const indexFiles = (session: Session) =>
  void refreshSessionAttachmentStatuses(session.id, getReachableSessionMessages(session))
