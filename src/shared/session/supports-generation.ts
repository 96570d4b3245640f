import type { SessionType } from './session'

/** Replies are written in chats only; other sessions are shown as they are. */
export function supportsSessionGeneration(sessionType: SessionType | undefined): boolean {
  return sessionType === undefined || sessionType === 'chat'
}
