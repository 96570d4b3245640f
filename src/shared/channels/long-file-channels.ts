import type {
  CreateLongFileRequest,
  LiveOwners,
  LongFile,
  LongFileDebugSnapshot,
  LongFileHit,
  LongFileOwner,
  LongFileQuery,
  MaintenanceRequest,
  MaintenanceResult,
  ParentBlock,
  ReadParentsRequest,
} from '../long-files/requests'
import { channel } from './channel'

/** Long files of chats, which a model searches in place of reading them whole. */
export const longFileChannels = {
  /** Indexing begins at once; `get-attachments` tells how far it is. */
  'session-attachment-rag:create': channel<(request: CreateLongFileRequest) => LongFile>(),
  /** Those that were canceled or deleted are left out. */
  'session-attachment-rag:get-attachments': channel<(attachmentIds: number[]) => LongFile[]>(),
  /** Refuses all but failed ones. */
  'session-attachment-rag:retry': channel<(attachmentId: number) => void>(),
  'session-attachment-rag:rebind': channel<(owner: LongFileOwner) => void>(),
  /** Also ends the indexing. */
  'session-attachment-rag:delete-attachment': channel<(attachmentId: number) => void>(),
  /** Gives the ids of what was deleted, as the two below. */
  'session-attachment-rag:delete-message-attachments': channel<(messageId: string) => number[]>(),
  'session-attachment-rag:delete-session-attachments': channel<(sessionId: string) => number[]>(),
  'session-attachment-rag:cleanup-orphans': channel<(live: LiveOwners) => number[]>(),
  /** Every long file with its message, so that only their chats need to be read before maintenance. */
  'session-attachment-rag:list-owners': channel<() => LongFileOwner[]>(),
  'session-attachment-rag:run-maintenance': channel<(request: MaintenanceRequest) => MaintenanceResult>(),
  /** The best places of all files that are ready, the best first. */
  'session-attachment-rag:query': channel<(query: LongFileQuery) => LongFileHit[]>(),
  'session-attachment-rag:read-parents': channel<(request: ReadParentsRequest) => ParentBlock[]>(),
  'session-attachment-rag:get-debug-snapshot': channel<() => LongFileDebugSnapshot>(),
  'session-attachment-rag:clear-all': channel<() => number>(),
}
