// Whether the agent may use its tools in a session: the session's own choice, or what holds until it has one.
import type { Session } from '../../../shared/session/session'
import type { AgentModeEntry, AgentModeLockReason, AgentModeValue } from '../../../shared/settings/session-settings'
import { NEW_SESSION, uiStore } from '../../platform/ui-state/ui-store'

type WithSettings = Pick<Session, 'settings'>

export function createDefaultAgentModeEntry(smartDefault: boolean): AgentModeEntry {
  return { value: smartDefault ? 'auto' : 'off', locked: false, lockReason: null }
}

/** Something in the chat needs the agent, so people can't leave work mode any more. */
export function createLockedAgentModeEntry(lockReason: AgentModeLockReason): AgentModeEntry {
  return { value: 'on', locked: true, lockReason }
}

export function createNewChatAgentModeEntry(lastSelected: AgentModeValue, smartDefault: boolean): AgentModeEntry {
  return lastSelected === 'on'
    ? { value: 'on', locked: false, lockReason: null }
    : createDefaultAgentModeEntry(smartDefault)
}

export function getSessionAgentModeEntry(sessionId: string, session?: WithSettings | null): AgentModeEntry {
  const { sessionAgentModeMap, agentModeSmartSwitchingDefault, agentModeLastSelected } = uiStore.getState()
  const known = session?.settings?.agentMode ?? sessionAgentModeMap[sessionId]
  if (known) return known
  if (sessionId !== NEW_SESSION) return createDefaultAgentModeEntry(agentModeSmartSwitchingDefault)
  return createNewChatAgentModeEntry(agentModeLastSelected, agentModeSmartSwitchingDefault)
}

/** For the chat that is about to begin. A locked mode can't be left. */
export function setNewSessionAgentMode(value: AgentModeValue): AgentModeEntry {
  return storeNewSessionEntry(changeAgentMode(getSessionAgentModeEntry(NEW_SESSION), value))
}

export function lockNewSessionAgentMode(lockReason: AgentModeLockReason): AgentModeEntry {
  return storeNewSessionEntry(createLockedAgentModeEntry(lockReason))
}

export function applyAgentMode<Kind extends WithSettings>(session: Kind, agentMode: AgentModeEntry): Kind {
  return { ...session, settings: { ...session.settings, agentMode } }
}

/** The session with its mode changed, or the session itself when its mode is locked. */
export function resolveSetAgentMode<Kind extends WithSettings>(
  sessionId: string,
  session: Kind,
  value: AgentModeValue,
): { session: Kind; entry: AgentModeEntry } {
  const current = getSessionAgentModeEntry(sessionId, session)
  const entry = changeAgentMode(current, value)
  return { session: entry === current ? session : applyAgentMode(session, entry), entry }
}

function changeAgentMode(entry: AgentModeEntry, value: AgentModeValue): AgentModeEntry {
  return entry.locked && value !== 'on' ? entry : { ...entry, value }
}

function storeNewSessionEntry(entry: AgentModeEntry): AgentModeEntry {
  uiStore.setState(({ sessionAgentModeMap }) => ({
    sessionAgentModeMap: { ...sessionAgentModeMap, [NEW_SESSION]: entry },
  }))
  return entry
}
