// What the page asks of the sandbox, and what it gets.
import { z } from 'zod'
import { EditRequestSchema } from '../files/tool-requests'

const sessionId = z.string().optional()
const toolCallId = z.string().optional()
/** In milliseconds. */
const timeout = z.number().positive().optional()

export const InitSandboxRequestSchema = z.object({
  sessionId: z.string(),
  /** Folders that people chose, for writing. */
  workingDirectories: z.array(z.string()).optional(),
})
export type InitSandboxRequest = z.infer<typeof InitSandboxRequestSchema>
export type InitSandboxReply =
  { success: true; workingDirectory: string; acceptedWorkingDirectories: string[] } | SandboxFailure

export const ExecCodeRequestSchema = z.object({
  code: z.string(),
  language: z.enum(['node', 'bash', 'powershell']).catch('bash'),
  timeout,
  sessionId,
  toolCallId,
})
export type ExecCodeRequest = z.infer<typeof ExecCodeRequestSchema>

export interface ExecCodeResult {
  stdout: string
  stderr: string
  exitCode: number
  /** Why no interpreter could be started. */
  errorCode?: SandboxExecErrorCode
  /** The whole output, when it was too long to come along. */
  outputFile?: string
}

export const SANDBOX_EXEC_ERROR_CODES = {
  BASH_NOT_AVAILABLE: 'BASH_NOT_AVAILABLE',
  POWERSHELL_NOT_AVAILABLE: 'POWERSHELL_NOT_AVAILABLE',
} as const
export type SandboxExecErrorCode = keyof typeof SANDBOX_EXEC_ERROR_CODES

export const RunCommandRequestSchema = z.object({
  command: z.string(),
  shell: z.string(),
  /** From the first granted folder, or the chat's own. */
  workdir: z.string().optional(),
  timeout,
  toolCallId,
  sessionId,
})
export type RunCommandRequest = z.infer<typeof RunCommandRequestSchema>

export interface RunCommandResult extends ExecCodeResult {
  /** Where it ran, or should have. */
  cwd?: string
  /** Names the failure when the same command is to run outside. */
  retryOf?: string
  /** Whether the sandbox seems to be why it failed. */
  sandbox?: { denied: false } | { denied: true; confidence: 'heuristic' }
}

/** Without a tool call: everything that the chat runs. */
export const KillCommandRequestSchema = z.object({ sessionId, toolCallId }).nullish()
export type KillCommandRequest = z.input<typeof KillCommandRequestSchema>

export const SandboxSessionRequestSchema = z.object({ sessionId }).nullish()
export type SandboxSessionRequest = z.input<typeof SandboxSessionRequestSchema>

export interface SandboxStatus {
  state: 'idle' | 'initialized'
  workingDirectory: string | null
  /** As Node names it. */
  platform: string
  homeDirectory: string
}

export type SandboxAvailability = { available: true } | { available: false; reason: string }

export interface SandboxFailure {
  success: false
  error: string
}

// Files

const filePath = z.string()

export const ReadPageRequestSchema = z.object({
  filePath,
  /** The first line, from 1 on. */
  offset: z.number().optional(),
  /** How many lines. */
  limit: z.number().optional(),
  sessionId,
})
export type ReadPageRequest = z.infer<typeof ReadPageRequestSchema>

export const WriteFileRequestSchema = z.object({ filePath, content: z.string(), sessionId })
export type WriteFileRequest = z.infer<typeof WriteFileRequestSchema>

export const EditFileRequestSchema = EditRequestSchema
export type EditFileRequest = z.infer<typeof EditFileRequestSchema>

export const ListFolderRequestSchema = z.object({ dirPath: z.string(), sessionId })
export type ListFolderRequest = z.infer<typeof ListFolderRequestSchema>

export const SearchFilesRequestSchema = z.object({
  pattern: z.string(),
  dirPath: z.string().optional(),
  /** Otherwise the pattern is plain text. */
  regex: z.boolean().optional(),
  /** A glob that files must match. */
  include: z.string().optional(),
  sessionId,
})
export type SearchFilesRequest = z.infer<typeof SearchFilesRequestSchema>

export const ReadBytesRequestSchema = z.object({ filePath, maxBytes: z.number().optional() })
export type ReadBytesRequest = z.infer<typeof ReadBytesRequestSchema>

export const NamedFileRequestSchema = z.object({
  /** As an answer names it, with the likeliest place first: a relative name, a whole path or a "file:" address. */
  paths: z.array(z.string()),
  sessionId: z.string(),
  /** Those that people chose for the chat. */
  workingDirectories: z.array(z.string()).optional(),
})
export type NamedFileRequest = z.infer<typeof NamedFileRequestSchema>

export interface SandboxFileFailure extends SandboxFailure {
  errorCode?: SandboxExecErrorCode
}

// Attachments, and files that people get

export const SeedBlobsRequestSchema = z.object({
  items: z.array(z.object({ blobKey: z.string(), targetFilename: z.string() })),
  sessionId,
})
export type SeedBlobsRequest = z.infer<typeof SeedBlobsRequestSchema>

export interface SeedItemResult {
  targetFilename: string
  success: boolean
  /** It was there already. */
  skipped: boolean
  /** Where it lies. */
  sandboxPath?: string
  error?: string
}
export type SeedBlobsReply =
  { success: true; results: SeedItemResult[] } | { success: false; results: SeedItemResult[]; error: string }

export const ExportFileRequestSchema = z.object({ sandboxPath: z.string(), suggestedName: z.string().optional() })
export type ExportFileRequest = z.infer<typeof ExportFileRequestSchema>

export const PersistArtifactRequestSchema = z.object({ sandboxPath: z.string(), sessionId: z.string() })
export type PersistArtifactRequest = z.infer<typeof PersistArtifactRequestSchema>

/** Of a chat that was copied. */
export const CopyArtifactsRequestSchema = z.object({ sessionId: z.string(), copyId: z.string() })
export type CopyArtifactsRequest = z.infer<typeof CopyArtifactsRequestSchema>
