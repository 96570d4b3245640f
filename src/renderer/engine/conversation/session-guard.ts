// Asked before every action of the user on a chat.
import type { Session } from '../../../shared/session/session'
import { supportsSessionGeneration } from '../../../shared/session/supports-generation'
import type { SessionLockState } from '../../core/session/lock-state'
import { translate } from '../../locales/translate'
import { rendererApplication } from '../../platform/application'
import { getCompactionUIState } from '../../platform/ui-state/compaction-state'
import { toastActions } from '../../platform/ui-state/toasts'
import { resolveSessionMode } from '../actions/session-mode'
import { getSessionAgentModeEntry } from '../actions/work-mode-entry'
import {
  deriveSessionLockState,
  getSessionActionGate,
  getSessionLockNotice,
  type SessionAction,
  type SessionActionGateOptions,
} from './action-gate'

const NOTICE_MILLISECONDS = 2500

/** Null when there is no such chat. */
export async function getSessionLockStateNow(sessionId: string, session?: Session): Promise<SessionLockState | null> {
  const { sessionQueryBridge, generationRuntime } = rendererApplication
  const current = session ?? (await sessionQueryBridge.getSession(sessionId))
  if (!current) return null
  return deriveSessionLockState(current, {
    activeGenerationMessageIds: generationRuntime.getActiveMessageIds(sessionId),
    compactionRunning: getCompactionUIState(sessionId).status === 'running',
  })
}

/** Whether the action may run now; if not, the user is told what it has to wait for. */
export async function guardSessionAction(
  sessionId: string,
  action: SessionAction,
  options: Omit<SessionActionGateOptions, 'sessionMode'> = {},
): Promise<boolean> {
  const reason = await findObstacle(sessionId, action, options)
  if (!reason) return true
  toastActions.add(getSessionLockNotice(reason, translate), NOTICE_MILLISECONDS)
  return false
}

async function findObstacle(
  sessionId: string,
  action: SessionAction,
  options: Omit<SessionActionGateOptions, 'sessionMode'>,
) {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId).catch(() => null)
  // Whoever acts on it finds out that the chat is gone or can't be read.
  const state = session && (await getSessionLockStateNow(sessionId, session))
  if (!session || !state) return null
  if (!supportsSessionGeneration(session.type)) return action === 'switch-fork' ? null : 'read-only'
  const sessionMode = resolveSessionMode(getSessionAgentModeEntry(sessionId, session).value)
  const gate = getSessionActionGate(action, state, { ...options, sessionMode })
  return gate.allowed ? null : gate.reason
}
