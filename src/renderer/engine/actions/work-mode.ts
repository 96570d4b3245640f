// The work mode of a chat: read by screens, chosen by people, and held once something in the chat needs the agent.
import { useMemo } from 'react'
import type {
  SessionPromptContextSnapshot,
  WorkModeEntry,
  WorkModeLockReason,
  WorkModeValue,
} from '../../../shared/settings/session-settings'
import { SessionNotFoundError } from '../../core/session/session-errors'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { useSessionPart } from '../../platform/session-cache/use-session-part'
import { NEW_SESSION, uiStore, useUIStore } from '../../platform/ui-state/ui-store'
import { showAndStore, type WithSettings } from '../sessions/change-settings'
import { hasConversationStarted, resolveSessionMode, type SessionMode } from './session-mode'
import {
  applyAgentMode,
  createDefaultAgentModeEntry,
  createLockedWorkModeEntry,
  getSessionAgentModeEntry,
  lockNewSessionAgentMode,
  resolveSetAgentMode,
  setNewSessionAgentMode,
} from './work-mode-entry'

const log = getLogger('agent-mode')

/** Of a chat, or of the one that is about to begin. */
export function useSessionAgentMode(sessionId: string): WorkModeEntry {
  const stored = useSessionPart(sessionId === NEW_SESSION ? undefined : sessionId, getStoredEntry)
  const chosen = useUIStore(ui => ui.sessionAgentModeMap[sessionId])
  const isSmart = useUIStore(ui => ui.agentModeSmartSwitchingDefault)
  const lastSelected = useUIStore(ui => ui.agentModeLastSelected)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the entry also comes from the state of the last three
  return useMemo(
    () => getSessionAgentModeEntry(sessionId, { settings: { agentMode: stored } }),
    [sessionId, stored, chosen, isSmart, lastSelected],
  )
}

export function useSessionMode(sessionId: string): SessionMode {
  return resolveSessionMode(useSessionAgentMode(sessionId).value)
}

/** Gives the mode that holds from now on: a locked one stays, and people can't change a chat into work or back. */
export async function setSessionAgentMode(
  sessionId: string,
  value: WorkModeValue,
  { source = 'user' }: { source?: 'user' | 'system' } = {},
): Promise<WorkModeEntry> {
  if (sessionId === NEW_SESSION) return setNewSessionAgentMode(value)
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  if (!session) return createDefaultAgentModeEntry(uiStore.getState().agentModeSmartSwitchingDefault)
  const current = getSessionAgentModeEntry(sessionId, session)
  const isOtherMode = resolveSessionMode(value) !== resolveSessionMode(current.value)
  if (source === 'user' && isOtherMode && hasConversationStarted(session)) return current
  return change(sessionId, latest => resolveSetAgentMode(sessionId, latest, value).session)
}

/** The chat stays in work mode from now on. */
export async function lockSessionAgentMode(sessionId: string, lockReason: WorkModeLockReason): Promise<WorkModeEntry> {
  if (sessionId === NEW_SESSION) return lockNewSessionAgentMode(lockReason)
  const locked = createLockedWorkModeEntry(lockReason)
  if (!(await rendererApplication.sessionQueryBridge.getSession(sessionId))) return locked
  return change(sessionId, latest => applyAgentMode(latest, locked))
}

/**
 * Stores what a conversation was begun with, unless another reply has stored one since the caller read its own. Nobody
 * waits for it.
 */
export function persistSessionPromptContextSnapshotGuarded(
  sessionId: string,
  snapshot: SessionPromptContextSnapshot,
  expectedCapturedAt: number | undefined,
): void {
  const replace = <Kind extends WithSettings>(session: Kind): Kind => {
    const { settings } = session
    if (settings?.sessionPromptContextSnapshot?.capturedAt !== expectedCapturedAt) return session
    return { ...session, settings: { ...settings, sessionPromptContextSnapshot: snapshot } }
  }
  showAndStore(sessionId, replace).catch(error => {
    if (!(error instanceof SessionNotFoundError)) log.error('A prompt context could not be stored:', error)
  })
}

async function change(
  sessionId: string,
  update: <Kind extends WithSettings>(session: Kind) => Kind,
): Promise<WorkModeEntry> {
  const session = await showAndStore(sessionId, update)
  uiStore.getState().clearSessionAgentMode(sessionId)
  return getSessionAgentModeEntry(sessionId, session)
}

const getStoredEntry = (session: WithSettings) => session.settings?.agentMode
