// When a chat or its current thread gets a name by itself, and how a generated one is cleaned.
import type { Session } from '../../../shared/session/session'
import { hasContentForAutoTitle } from './replies'

export const UNTITLED_SESSION_NAME = 'Untitled'
export const DEFAULT_INBOX_SESSION_ID = '5b0e7c1a-94d2-4f38-a6e1-0c8f27d3b915'
export const DEFAULT_INBOX_SESSION_NAME = 'Just chat'
/** A failed attempt is not repeated earlier. */
export const NAME_GENERATION_IDLE_COOLDOWN_MS = 60_000

export type NameGenerationKind = 'name' | 'thread'

export function isDefaultInboxSession(session: Pick<Session, 'id' | 'name'>): boolean {
  return session.id === DEFAULT_INBOX_SESSION_ID || session.name === DEFAULT_INBOX_SESSION_NAME
}

/** Chats of old versions had one name for the chat and its current thread. */
export function shouldBackfillThreadName(session: Session): boolean {
  if (session.threadName !== undefined || !session.name || session.name === UNTITLED_SESSION_NAME) return false
  return !isDefaultInboxSession(session)
}

export function backfillMissingThreadName(session: Session): { session: Session; changed: boolean } {
  if (!shouldBackfillThreadName(session)) return { session, changed: false }
  const threadName = hasContentForAutoTitle(session.messages) ? session.name : ''
  return { session: { ...session, threadName }, changed: true }
}

export function resolveAutoTitleAction(session: Session): 'session-and-thread' | 'thread' | null {
  if (shouldBackfillThreadName(session)) return null
  const untitled = session.name === UNTITLED_SESSION_NAME
  if (!untitled && session.threadName) return null
  if (!hasContentForAutoTitle(session.messages)) return null
  return untitled ? 'session-and-thread' : 'thread'
}

/** Models wrap titles in quotation marks or Markdown, and may think aloud first. Nothing left means no usable title. */
export function sanitizeGeneratedSessionName(title: string): string {
  return title
    .replace(/['"\u201c\u201d]/g, '')
    .replace(/<think>.*?<\/think>/gs, '')
    .replace(/\*\*|`|^\s*#+\s/g, '')
    .trim()
}

/** A thread is known by its first user message; it has no id until it is archived. */
export function getCurrentThreadNamingIdentity(session: Session): string {
  return session.messages.find(message => message.role === 'user')?.id ?? ''
}

export function buildNameGenerationAttemptKey(kind: NameGenerationKind, sessionId: string, threadIdentity?: string) {
  return threadIdentity ? `${kind}:${sessionId}:${threadIdentity}` : `${kind}:${sessionId}`
}

export function isNameGenerationAttemptKeyForSession(key: string, sessionId: string): boolean {
  return [`name:${sessionId}`, `thread:${sessionId}`].some(own => key === own || key.startsWith(`${own}:`))
}
