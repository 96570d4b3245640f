// What the file tools of a model ask for, and what they get. Relative paths begin at the main process's folder.
import { z } from 'zod'

/** The chat that asks: what belongs to other chats stays closed to it. */
const sessionId = z.string().optional()

/** Those that people chose for the chat: what lies in them is open, also where others like it are closed. */
const workingDirectories = z.array(z.string()).optional()

export const ReadRequestSchema = z.object({
  filePath: z.string(),
  sessionId,
  workingDirectories,
  /** The first line, from 1 on. */
  offset: z.number().nullish(),
  /** How many lines. */
  limit: z.number().nullish(),
})
export type ReadRequest = z.input<typeof ReadRequestSchema>

export const ReadImageRequestSchema = z.object({ filePath: z.string(), sessionId, workingDirectories })
export type ReadImageRequest = z.input<typeof ReadImageRequestSchema>

export const ListRequestSchema = z.object({ dirPath: z.string(), sessionId })
export type ListRequest = z.input<typeof ListRequestSchema>

export const SearchRequestSchema = z.object({
  dirPath: z.string(),
  pattern: z.string(),
  /** Otherwise the pattern is plain text. */
  regex: z.boolean().optional(),
  /** A glob that files must match. */
  include: z.string().optional(),
  sessionId,
})
export type SearchRequest = z.input<typeof SearchRequestSchema>

export const WriteRequestSchema = z.object({ filePath: z.string(), content: z.string(), sessionId })
export type WriteRequest = z.input<typeof WriteRequestSchema>

export const FindTargetRequestSchema = z.object({ filePath: z.string(), sessionId })
export type FindTargetRequest = z.input<typeof FindTargetRequestSchema>

const TextEditSchema = z.object({ search: z.string(), replace: z.string() })
export type TextEdit = z.infer<typeof TextEditSchema>

/** Several edits, or one. */
export const EditRequestSchema = z.object({
  filePath: z.string(),
  edits: z.array(TextEditSchema).nullish(),
  search: z.string().nullish(),
  replace: z.string().nullish(),
  sessionId,
})
export type EditRequest = z.input<typeof EditRequestSchema>

/** A model reads what went wrong, and tries something else. */
export type FsReply<Fields = unknown> = ({ success: true } & Fields) | { success: false; error: string }

/** Some lines of a file. */
export interface ReadLines {
  content: string
  startLine: number
  endLine: number
  totalLines: number
}
