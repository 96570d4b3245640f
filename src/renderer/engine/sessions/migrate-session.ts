/*
 * Brings a stored chat into the form of a Session. The main conversation, the threads and the
 * lists of forks all pass through migrateMessages, which takes a missing list as empty and drops
 * null entries before migrateMessage converts the rest.
 */
import type { Message } from '../../../shared/session/message'
import type { MessageForkList, Session, SessionThread } from '../../../shared/session/session'
import { migrateMessage, type StoredMessage } from '../../core/session/migrate-message'

/** A session as any version may have stored it. */
export interface StoredSession extends Omit<Session, 'messages' | 'threads' | 'messageForksHash'> {
  messages?: StoredMessages
  threads?: StoredList<SessionThread>[]
  messageForksHash?: Record<string, { position: number; createdAt: number; lists?: StoredList<MessageForkList>[] }>
}

type StoredMessages = (StoredMessage | null)[]
type StoredList<List> = Omit<List, 'messages'> & { messages?: StoredMessages }

/** The session in today's form, always with settings and messages. */
export function migrateSession(stored: StoredSession): Session {
  const { settings = {}, messages, threads, messageForksHash } = stored
  // Anchors and the other fields of a fork stay; a hash without entries ends as undefined.
  const forks = Object.entries(messageForksHash ?? {}).map(([anchorId, fork]) => {
    return [anchorId, { ...fork, lists: (fork.lists ?? []).map(migrateList) }] as const
  })
  // The spread has to come first, so that the migrated fields replace the stored ones. Missing
  // threads stay undefined, unlike missing messages.
  return {
    ...stored,
    settings,
    messages: migrateMessages(messages),
    threads: threads?.map(migrateList),
    messageForksHash: forks.length ? Object.fromEntries(forks) : undefined,
  }
}

function migrateList<List extends { messages?: StoredMessages }>(list: List) {
  return { ...list, messages: migrateMessages(list.messages) }
}

function migrateMessages(messages: StoredMessages = []): Message[] {
  return messages.filter(message => message !== null).map(migrateMessage)
}
