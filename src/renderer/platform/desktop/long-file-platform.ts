import type { Bridge } from '../../../bridge/bridge'
import type {
  CreateLongFileRequest,
  LongFileOwner,
  LongFileQuery,
  MaintenanceRequest,
  ReadParentsRequest,
} from '../../../shared/long-files/requests'

/** Long files of chats, which the main process indexes and searches. */
export function longFilePlatform(ipc: Bridge) {
  const controller = createController(ipc)
  return { getSessionAttachmentRagController: () => controller }
}

const createController = (ipc: Bridge) => ({
  create: (request: CreateLongFileRequest) => ipc.invoke('session-attachment-rag:create', request),
  getAttachments: (attachmentIds: readonly number[]) =>
    ipc.invoke('session-attachment-rag:get-attachments', [...attachmentIds]),
  retryAttachment: (attachmentId: number) => ipc.invoke('session-attachment-rag:retry', attachmentId),
  rebindAttachment: (owner: LongFileOwner) => ipc.invoke('session-attachment-rag:rebind', owner),
  deleteAttachment: (attachmentId: number) => ipc.invoke('session-attachment-rag:delete-attachment', attachmentId),
  deleteMessageAttachments: (messageId: string) =>
    ipc.invoke('session-attachment-rag:delete-message-attachments', messageId),
  deleteSessionAttachments: (sessionId: string) =>
    ipc.invoke('session-attachment-rag:delete-session-attachments', sessionId),
  listOwners: () => ipc.invoke('session-attachment-rag:list-owners'),
  runMaintenance: (request: MaintenanceRequest) => ipc.invoke('session-attachment-rag:run-maintenance', request),
  query: (query: LongFileQuery) => ipc.invoke('session-attachment-rag:query', query),
  readParents: (request: ReadParentsRequest) => ipc.invoke('session-attachment-rag:read-parents', request),
  getDebugSnapshot: () => ipc.invoke('session-attachment-rag:get-debug-snapshot'),
  clearAll: () => ipc.invoke('session-attachment-rag:clear-all'),
})
