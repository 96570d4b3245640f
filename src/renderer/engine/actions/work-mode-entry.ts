// Whether the agent may use its tools in a chat: the chat's own choice, or what holds until it has one.
import type { Session } from '../../../shared/session/session'
import type { WorkModeEntry, WorkModeLockReason, WorkModeValue } from '../../../shared/settings/session-settings'
import { featureFlags } from '../../platform/feature-flags'
import { NEW_SESSION, uiStore } from '../../platform/ui-state/ui-store'

type WithSettings = Pick<Session, 'settings'>

/** Of every chat where nobody could do the agent's work, whatever the chat has stored. */
const CHAT_MODE: WorkModeEntry = { value: 'off', locked: false, lockReason: null }

export function createDefaultAgentModeEntry(smartDefault: boolean): WorkModeEntry {
  return { value: smartDefault ? 'auto' : 'off', locked: false, lockReason: null }
}

/** Something in the chat needs the agent, so people can't leave work mode any more. */
export function createLockedWorkModeEntry(lockReason: WorkModeLockReason): WorkModeEntry {
  return { value: 'on', locked: true, lockReason }
}

export function createNewChatAgentModeEntry(lastSelected: WorkModeValue, smartDefault: boolean): WorkModeEntry {
  return lastSelected === 'on'
    ? { value: 'on', locked: false, lockReason: null }
    : createDefaultAgentModeEntry(smartDefault)
}

export function getSessionAgentModeEntry(sessionId: string, session?: WithSettings | null): WorkModeEntry {
  if (!featureFlags.agentMode) return CHAT_MODE
  const { sessionAgentModeMap, agentModeSmartSwitchingDefault, agentModeLastSelected } = uiStore.getState()
  const known = session?.settings?.agentMode ?? sessionAgentModeMap[sessionId]
  if (known) return known
  if (sessionId !== NEW_SESSION) return createDefaultAgentModeEntry(agentModeSmartSwitchingDefault)
  return createNewChatAgentModeEntry(agentModeLastSelected, agentModeSmartSwitchingDefault)
}

/** For the chat that is about to begin. A locked mode can't be left. */
export function setNewSessionAgentMode(value: WorkModeValue): WorkModeEntry {
  return storeNewSessionEntry(changeWorkMode(getSessionAgentModeEntry(NEW_SESSION), value))
}

export function lockNewSessionAgentMode(lockReason: WorkModeLockReason): WorkModeEntry {
  return storeNewSessionEntry(createLockedWorkModeEntry(lockReason))
}

export function applyAgentMode<Kind extends WithSettings>(session: Kind, agentMode: WorkModeEntry): Kind {
  return { ...session, settings: { ...session.settings, agentMode } }
}

/** The chat with its mode changed, or the chat itself when its mode is locked. */
export function resolveSetAgentMode<Kind extends WithSettings>(
  sessionId: string,
  session: Kind,
  value: WorkModeValue,
): { session: Kind; entry: WorkModeEntry } {
  const current = getSessionAgentModeEntry(sessionId, session)
  const entry = changeWorkMode(current, value)
  return { session: entry === current ? session : applyAgentMode(session, entry), entry }
}

function changeWorkMode(entry: WorkModeEntry, value: WorkModeValue): WorkModeEntry {
  return entry.locked && value !== 'on' ? entry : { ...entry, value }
}

function storeNewSessionEntry(entry: WorkModeEntry): WorkModeEntry {
  uiStore.setState(({ sessionAgentModeMap }) => ({
    sessionAgentModeMap: { ...sessionAgentModeMap, [NEW_SESSION]: entry },
  }))
  return entry
}
