// A chat in work mode lets the agent use its tools; what can be done with its messages differs from a plain chat.
import type { MessageRole } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import type { WorkModeValue } from '../../../shared/settings/session-settings'

export type SessionMode = 'chat' | 'work'

const WORK_MODE_UNAVAILABLE = [
  'reply-below',
  'delete-fork',
  'save-message-edit',
  'session-system-prompt',
  'create-thread',
  'thread-history',
] as const
const CHAT_MODE_UNAVAILABLE = ['queue-message', 'steer-queued-message'] as const

export type ModeDependentAction = (typeof WORK_MODE_UNAVAILABLE | typeof CHAT_MODE_UNAVAILABLE)[number]

const unavailableActions: Record<SessionMode, readonly ModeDependentAction[]> = {
  work: WORK_MODE_UNAVAILABLE,
  chat: CHAT_MODE_UNAVAILABLE,
}

export function resolveSessionMode(agentMode: WorkModeValue): SessionMode {
  return agentMode === 'on' ? 'work' : 'chat'
}

export function isActionAvailableInMode(action: ModeDependentAction, mode: SessionMode): boolean {
  return !unavailableActions[mode].includes(action)
}

/** In work mode a chat's own system prompt reaches no model, so nobody has to see it. */
export function areSystemPromptsHidden(mode: SessionMode, isHiddenByChoice = false): boolean {
  return isHiddenByChoice || !isActionAvailableInMode('session-system-prompt', mode)
}

/** Of an agent's reply only the last text can be edited: the others belong to its tool calls. */
export function shouldRestrictMessageEditToLastOutput(mode: SessionMode, role: MessageRole): boolean {
  return mode === 'work' && role !== 'user'
}

/** Threads that are there can be reached in every mode. */
export function isThreadHistoryAvailable(session: Pick<Session, 'threads'>, mode: SessionMode): boolean {
  return isActionAvailableInMode('thread-history', mode) || Boolean(session.threads?.length)
}

export function hasConversationStarted(session: Pick<Session, 'messages' | 'threads'>): boolean {
  const lists = [session.messages, ...(session.threads ?? []).map(thread => thread.messages)]
  return lists.some(messages => messages.some(message => message.role === 'user'))
}
