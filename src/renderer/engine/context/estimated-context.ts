import type { Message } from '../../../shared/session/message'

/** The latest messages that go along with a new one, as many as the chat's settings allow. */
export function selectMessagesForSendContext({
  settings: { maxContextMessageCount = Number.MAX_SAFE_INTEGER },
  msgs,
  preserveLastUserMessage = true,
}: {
  settings: { maxContextMessageCount?: number }
  msgs: readonly Message[]
  /** The newest one comes on top of the limit. */
  preserveLastUserMessage?: boolean
}): Message[] {
  const sound = msgs.filter(({ error, errorCode, generating }) => !error && !errorCode && !generating)
  const count = maxContextMessageCount + (preserveLastUserMessage ? 1 : 0)
  return count > 0 ? sound.slice(-count) : []
}
