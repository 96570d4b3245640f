import type { Session, SessionMeta, SessionMetaPage, SessionMetaRecord } from '../../../shared/session/session'

/** What is told of the stored chats, each after it has happened. */
export type SessionEvent =
  | { type: 'session-created'; session: Session; record: SessionMetaRecord }
  | {
      type: 'session-updated'
      session: Session
      /** What changed in the chat's list record; null when only the chat itself was written. */
      meta: SessionMeta | null
      /** A screen that shows replies in the making has newer text of them than this chat. */
      preserveCachedGeneratingMessages: boolean
    }
  | { type: 'session-will-delete'; ids: readonly string[]; operation: SessionDeletionOperation }
  | { type: 'session-deleted'; ids: readonly string[] }
  /** The first page of each list that has to be drawn anew. */
  | { type: 'session-list-reset'; visible?: SessionMetaPage; archived?: SessionMetaPage }

export type SessionDeletionOperation = 'session deletion' | 'bulk session deletion' | 'stale session meta cleanup'

export type SessionEventListener = (event: SessionEvent) => unknown
