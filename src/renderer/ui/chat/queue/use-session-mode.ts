/*
 * Gives the mode of a session from its agent mode entry. A new session has nothing stored to read,
 * so it gets 'chat', as does one without a value yet.
 */
import { getSessionAgentModeEntry } from '../../../engine/actions/agent-mode-entry'
import { resolveSessionMode, type SessionMode } from '../../../engine/actions/session-mode'
import { useSessionPart } from '../../../platform/session-cache/use-session-part'
import { NEW_SESSION } from '../../../platform/ui-state/ui-store'

export function useSessionMode(sessionId: string): SessionMode {
  const mode = useSessionPart(sessionId === NEW_SESSION ? undefined : sessionId, session =>
    resolveSessionMode(getSessionAgentModeEntry(session.id, session).value),
  )
  return mode ?? 'chat'
}
