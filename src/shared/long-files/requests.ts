// What the page asks about files that are too long for a prompt, and what it gets. The main process cuts them up and
// indexes them, so that a model can search them.
import { z } from 'zod'
import type { MessageFile } from '../session/message'

export const CreateLongFileSchema = z.object({
  sessionId: z.string(),
  messageId: z.string(),
  /** The blob that holds the text. */
  attachmentStorageKey: z.string(),
  filename: z.string(),
  mimeType: z.string(),
  fileSize: z.number(),
  tokenEstimate: z.number(),
  parserType: z.string().optional(),
})
export type CreateLongFileRequest = z.input<typeof CreateLongFileSchema>

/** Which message an indexed file belongs to. */
export const LongFileOwnerSchema = z.object({
  attachmentId: z.number(),
  sessionId: z.string(),
  messageId: z.string(),
})
export type LongFileOwner = z.input<typeof LongFileOwnerSchema>

export const LiveOwnersSchema = z.object({
  /** All that still exist. */
  sessionIds: z.array(z.string()),
  messageIds: z.array(z.string()),
})
export type LiveOwners = z.input<typeof LiveOwnersSchema>

export const MaintenanceRequestSchema = LiveOwnersSchema.extend({
  /** Messages that still name a long file, whoever owned it before. */
  attachmentReferences: z.array(LongFileOwnerSchema).optional(),
  /** When the page began to look for them, in milliseconds: files that were made later are left alone. */
  scanStartedAt: z.number().optional(),
})
export type MaintenanceRequest = z.input<typeof MaintenanceRequestSchema>

export const LongFileQuerySchema = z.object({
  attachmentIds: z.array(z.number()),
  query: z.string(),
  plan: z
    .object({
      /** How many chunks each file may contribute. */
      recallTopK: z.number().optional(),
      finalTopK: z.number().optional(),
      rerank: z
        .object({
          enabled: z.boolean(),
          /** Provider and model with a colon between them. */
          model: z.string().optional(),
        })
        .optional(),
    })
    .optional(),
})
export type LongFileQuery = z.input<typeof LongFileQuerySchema>

export const ReadParentsSchema = z.object({
  parentIds: z.array(z.number()),
  /** Blocks of other files are not given. */
  attachmentIds: z.array(z.number()),
})
export type ReadParentsRequest = z.input<typeof ReadParentsSchema>

export type LongFileStatus = NonNullable<MessageFile['sessionAttachmentIndexStatus']>
export type IndexingStage = NonNullable<MessageFile['sessionAttachmentIndexingStage']>

export interface LongFile extends CreateLongFileRequest {
  id: number
  availability: 'allowed'
  status: LongFileStatus
  /** The same as `status`. */
  indexStatus: LongFileStatus
  indexingStage?: IndexingStage
  /** How many chunks are stored. */
  chunkCount: number
  totalChunks: number
  /** How many of them can be found by their meaning. */
  embeddedChunks: number
  embeddingModel?: string
  embeddingDimension?: number
  error?: string
  /** A retry goes on where the failed attempt has stopped. */
  resumable: boolean
  /** In milliseconds, as the two below. */
  createdAt?: number
  processingStartedAt?: number
  completedAt?: number
}

/** A place in a file that fits a question. */
export interface LongFileHit {
  attachmentId: number
  /** The block around it, for `readParents`. */
  parentId: number
  filename: string
  sectionPath?: string
  chunkOrder: number
  text: string
  score: number
}

export interface ParentBlock {
  id: number
  attachmentId: number
  filename: string
  sectionPath?: string
  docType?: string
  pageStart?: number
  pageEnd?: number
  parentOrder: number
  text: string
  tokenEstimate: number
  charCount: number
}

export interface MaintenanceResult {
  interruptedFailedCount: number
  canceledPurgedCount: number
  orphanDeletedIds: number[]
}

export interface LongFileDebugSnapshot {
  dbPath: string
  dbSizeBytes: number
  vectorDbPath: string
  vectorDbSizeBytes: number
  attachmentCount: number
  parentCount: number
  chunkCount: number
  vectorIndexNames: string[]
  statusCounts: Record<LongFileStatus, number>
  recentAttachments: LongFile[]
}
