/*
 * Answers questions about a chat's mode: the agent mode falls back to an unlocked 'off', only 'on'
 * means 'work', and actions are available in 'chat' alone.
 */
import type { Session } from '../../../../shared/session/session'
import type { AgentModeEntry } from '../../../../shared/settings/session-settings'

export function getSessionAgentModeEntry(_id: string, session: Pick<Session, 'settings'>): AgentModeEntry {
  return session.settings?.agentMode ?? { value: 'off', locked: false, lockReason: null }
}
export const resolveSessionMode = (value: string) => (value === 'on' ? 'work' : 'chat')
export const isActionAvailableInMode = (_action: string, mode: string) => mode === 'chat'
export const markSessionReplyCompleted = () => {}
