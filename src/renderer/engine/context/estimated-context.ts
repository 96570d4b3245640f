// Which messages of a chat will go along with the next one, for those who want to know what they cost.
import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { selectContextMessages } from './select-context'

interface MessageLimit {
  maxContextMessageCount?: number
}

export function getContextMessagesForTokenEstimation(
  { messages, compactionPoints }: Pick<Session, 'messages' | 'compactionPoints'>,
  {
    settings = {},
    preserveLastUserMessage = false,
  }: { settings?: MessageLimit; preserveLastUserMessage?: boolean } = {},
): Message[] {
  const msgs = selectContextMessages(messages, { compactionPoints })
  return selectMessagesForSendContext({ settings, msgs, preserveLastUserMessage })
}

/** The latest messages that go along with a new one, as many as the chat's settings allow. */
export function selectMessagesForSendContext({
  settings: { maxContextMessageCount = Number.MAX_SAFE_INTEGER },
  msgs,
  preserveLastUserMessage = true,
}: {
  settings: MessageLimit
  msgs: readonly Message[]
  /** The newest one comes on top of the limit. */
  preserveLastUserMessage?: boolean
}): Message[] {
  const sound = msgs.filter(({ error, errorCode, generating }) => !error && !errorCode && !generating)
  const count = maxContextMessageCount + (preserveLastUserMessage ? 1 : 0)
  return count > 0 ? sound.slice(-count) : []
}
