import { omit } from 'es-toolkit'
import type { MessageFile } from './message'

/** What a long file remembers of its index. */
export const INDEX_STATE = [
  'sessionAttachmentId',
  'sessionAttachmentAvailability',
  'sessionAttachmentIndexStatus',
  'sessionAttachmentStatus',
  'sessionAttachmentChunkCount',
  'sessionAttachmentTotalChunks',
  'sessionAttachmentEmbeddedChunks',
  'sessionAttachmentIndexingStage',
] as const
export type FileState = Pick<MessageFile, (typeof INDEX_STATE)[number]>

/** It is still to be searched, and gets an index of its own. */
export function resetRagState(file: MessageFile): MessageFile {
  return file.ragMode === 'session-retrieval'
    ? omit(file, [...INDEX_STATE, 'sessionAttachmentBlockedReason', 'sessionAttachmentWarningReason'])
    : file
}
