/*
 * Brings a stored chat into today's form by sending its own messages, those of its threads and
 * those of its forks through the same list migration. Gaps in these lists are dropped, and each
 * message is then migrated by itself.
 */
import type { CompactionPoint, MessageForkList, Session, SessionThread } from '../../../shared/session/session'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import { migrateMessage, readList, type StoredList, type StoredMessage } from './migrate-message'

/** A chat as any version, or a damaged disk, may have left it. */
export interface StoredSession
  extends StoredMessages,
    Omit<Session, keyof StoredMessages | 'settings' | 'threads' | 'messageForksHash'> {
  settings?: SessionSettings | null
  threads?: StoredList<WithMessages<SessionThread>>
  messageForksHash?: Record<string, StoredFork | null> | null
}

interface StoredFork {
  position: number
  createdAt: number
  lists?: StoredList<WithMessages<MessageForkList>>
}

interface StoredMessages {
  messages?: StoredList<StoredMessage>
  compactionPoints?: StoredList<CompactionPoint>
}
type WithMessages<List> = Omit<List, keyof StoredMessages> & StoredMessages

/** The chat in today's form, always with settings and messages. */
export function migrateSession(stored: StoredSession): Session {
  const { settings, threads, messageForksHash } = stored
  // A fork stored as null is dropped with its anchor. When none remains, the whole field becomes
  // undefined rather than an empty record.
  const forks = Object.entries(messageForksHash ?? {}).flatMap(([anchorId, fork]) => {
    return fork ? [[anchorId, { ...fork, lists: readList(fork.lists).map(migrateList) }] as const] : []
  })
  // The spread has to come first: it still carries the stored settings, threads and forks, which
  // the keys below replace.
  return {
    ...migrateList(stored),
    settings: settings ?? {},
    threads: threads ? readList(threads).map(migrateList) : undefined,
    messageForksHash: forks.length ? Object.fromEntries(forks) : undefined,
  }
}

function migrateList<List extends StoredMessages>({ messages, compactionPoints, ...fields }: List) {
  // Without stored compaction points the key is left out altogether, also when it held null.
  return {
    ...fields,
    messages: readList(messages).map(migrateMessage),
    ...(compactionPoints && { compactionPoints: readList(compactionPoints) }),
  }
}
