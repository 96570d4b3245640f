// What the page asks about knowledge bases, and what it gets. The main process reads their files and searches them.
import { z } from 'zod'
import { type DocumentParserConfig, DocumentParserConfigSchema } from '../settings/settings'

/** Who chose the models: the hosted service, or people themselves. */
const ProviderModeSchema = z.enum(['parlane-ai', 'custom'])
export type KnowledgeBaseProviderMode = z.infer<typeof ProviderModeSchema>

/** Models are named by provider and model with a colon between them. */
export const CreateKnowledgeBaseSchema = z.object({
  name: z.string(),
  embeddingModel: z.string(),
  rerankModel: z.string().nullish(),
  visionModel: z.string().nullish(),
  documentParser: DocumentParserConfigSchema.nullish(),
  providerMode: ProviderModeSchema.nullish(),
})
export type CreateKnowledgeBaseRequest = z.input<typeof CreateKnowledgeBaseSchema>

/** What is left out stays as it is; a model that is null or empty is taken away. */
export const UpdateKnowledgeBaseSchema = z.object({
  id: z.number(),
  name: z.string().optional(),
  rerankModel: z.string().nullish(),
  visionModel: z.string().nullish(),
})
export type UpdateKnowledgeBaseRequest = z.input<typeof UpdateKnowledgeBaseSchema>

export interface KnowledgeBase {
  id: number
  name: string
  embeddingModel: string
  rerankModel: string | null
  visionModel: string | null
  /** Older ones have none. */
  providerMode?: KnowledgeBaseProviderMode
  /** Without the token, which stays in the main process. */
  documentParser?: { type: DocumentParserConfig['type'] }
  /** In UTC, such as "2026-01-31 17:05:00". */
  createdAt: string
}

export const KnowledgeBaseUploadSchema = z.object({
  name: z.string(),
  /** Where the file lies. It is read from there and never copied. */
  path: z.string(),
  /** The MIME type. */
  type: z.string(),
  /** In bytes. */
  size: z.number(),
})
export type KnowledgeBaseUpload = z.input<typeof KnowledgeBaseUploadSchema>

export type KnowledgeBaseFileStatus = 'pending' | 'processing' | 'paused' | 'done' | 'failed'

/** With the names of the database's columns. */
export interface KnowledgeBaseFile {
  id: number
  kb_id: number
  filename: string
  filepath: string
  mime_type: string
  /** In bytes. */
  file_size: number
  /** How many chunks can be found so far. */
  chunk_count: number
  total_chunks: number
  status: KnowledgeBaseFileStatus
  /** `getKnowledgeBaseFileErrorLabel` has the text for people. */
  error: string | null
  /** In milliseconds. */
  createdAt: number
  /** 1 when the last attempt was a retry with the hosted parser. */
  parsed_remotely: number
  parser_type: string
}

export interface KnowledgeBaseFileMeta {
  id: number
  kbId: number
  filename: string
  mimeType: string
  fileSize: number
  chunkCount: number
  totalChunks: number
  status: KnowledgeBaseFileStatus
  /** In milliseconds. */
  createdAt: number
}

export const ChunkReferenceSchema = z.object({
  fileId: z.number(),
  /** From 0. */
  chunkIndex: z.number(),
})
export type KnowledgeBaseChunkReference = z.input<typeof ChunkReferenceSchema>

export interface KnowledgeBaseChunk extends KnowledgeBaseChunkReference {
  filename: string
  /** Where in the file it stands: "Page 102". */
  sectionPath?: string
  text: string
}

/** A chunk that fits a question. */
export interface KnowledgeBaseSearchResult extends KnowledgeBaseChunk {
  id: string
  /** From -1 to 1; 1 is the closest. */
  score: number
  mimeType: string
}

/** What channels answer that tell a failure in place of failing. */
export interface Outcome {
  success: boolean
  /** Why it failed. */
  error?: string
}

export const MineruParseSchema = z.object({
  filePath: z.string(),
  filename: z.string(),
  mimeType: z.string(),
  apiToken: z.string(),
})
export type MineruParseRequest = z.input<typeof MineruParseSchema>

export interface MineruParseResult extends Outcome {
  /** The text as Markdown. */
  content?: string
  /** Somebody ended it with "parser:cancel-mineru-parse". */
  cancelled?: boolean
}
