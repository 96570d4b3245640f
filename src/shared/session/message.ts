import { z } from 'zod'
import { lenient } from '../lenient'
import { ModelProviderSchema } from '../providers/provider-records'
import { MessageProviderMetadataSchema } from './provider-metadata'

// Times are milliseconds since the epoch, durations milliseconds, storage keys those of blobs.

export const MessageRoleEnum = { System: 'system', User: 'user', Assistant: 'assistant', Tool: 'tool' } as const
export type MessageRole = (typeof MessageRoleEnum)[keyof typeof MessageRoleEnum]

/** The tokenizer, and whether a whole text or only its preview was counted. */
export const TOKEN_CACHE_KEYS = ['default', 'deepseek', 'default_preview', 'deepseek_preview'] as const
export const TokenCacheKeySchema = z.enum(TOKEN_CACHE_KEYS)
export type TokenCacheKey = z.infer<typeof TokenCacheKeySchema>

export const TokenCountMapSchema = z.record(z.string(), z.number())
export type TokenCountMap = z.infer<typeof TokenCountMapSchema>

/** When each count was made. */
export const TokenCalculatedAtSchema = z.object({
  default: z.number().optional(),
  deepseek: z.number().optional(),
  default_preview: z.number().optional(),
  deepseek_preview: z.number().optional(),
})

/** Counts that are estimates and still await an exact one. */
export const TokenCountApproximateSchema = z.object({
  default: z.boolean().optional(),
  deepseek: z.boolean().optional(),
  default_preview: z.boolean().optional(),
  deepseek_preview: z.boolean().optional(),
})

// Content parts

export const MessageTextPartSchema = z.object({
  type: z.literal('text'),
  text: z.string(),
  /** Kept for the provider only: neither shown nor sent as text. */
  protocolOnly: z.literal(true).optional(),
})
export type MessageTextPart = z.infer<typeof MessageTextPartSchema>

export const MessageImagePartSchema = z.object({
  type: z.literal('image'),
  storageKey: z.string(),
  /** Where the picture of an old message came from. */
  url: z.string().optional(),
  /** What a reading model saw in it, for chat models that see no pictures. */
  ocrResult: z.string().optional(),
})
export type MessageImagePart = z.infer<typeof MessageImagePartSchema>

/** A notice at the top of a reply. */
export const MessageInfoPartSchema = z.object({
  type: z.literal('info'),
  text: z.string(),
  values: z.record(z.string(), z.unknown()).optional(),
})
export type MessageInfoPart = z.infer<typeof MessageInfoPartSchema>

/** Stands in place of a reply: the program suggests work mode. */
export const MessageAgentModeSuggestionPartSchema = z.object({
  type: z.literal('agent-mode-suggestion'),
  reason: z.string().optional(),
})

export const MessageReasoningPartSchema = z.object({
  type: z.literal('reasoning'),
  text: z.string(),
  providerMetadata: MessageProviderMetadataSchema.optional(),
  protocolOnly: z.literal(true).optional(),
  startTime: z.number().optional(),
  duration: z.number().optional(),
})
export type MessageReasoningPart = z.infer<typeof MessageReasoningPartSchema>

export const FileMutationApprovalStatsSchema = z.object({
  mode: z.enum(['write', 'edit']).catch('edit'),
  edits: lenient(z.number()),
  addedLines: z.number(),
  removedLines: z.number(),
})
export type FileMutationApprovalStats = z.infer<typeof FileMutationApprovalStatsSchema>

export const ImageGenerationApprovalDetailsSchema = z.object({
  type: z.literal('image_generation'),
  provider: z.string(),
  modelId: z.string(),
  prompt: z.string(),
  count: z.number(),
  aspectRatio: z.string().optional(),
  style: z.enum(['vivid', 'natural']).optional(),
  /** Who is paid for the images: "provider" is an outside one. */
  billing: z.string().optional(),
})
export type ImageGenerationApprovalDetails = z.infer<typeof ImageGenerationApprovalDetailsSchema>

export const AppActionApprovalDetailsSchema = z.discriminatedUnion('type', [ImageGenerationApprovalDetailsSchema])
export type AppActionApprovalDetails = z.infer<typeof AppActionApprovalDetailsSchema>

/** Why a tool call waits for a decision. */
export const ToolCallPauseReasonSchema = z.discriminatedUnion('type', [
  z.object({ type: z.literal('tool_call_limit'), maxToolCalls: z.number() }),
  z.object({
    type: z.literal('user_exec_approval'),
    command: z.string(),
    explanation: lenient(z.string()),
    explanationError: lenient(z.boolean()),
    workdir: lenient(z.string()),
  }),
  z.object({
    type: z.literal('command_escalation_approval'),
    command: z.string(),
    retryOf: z.string(),
    justification: z.string(),
    workdir: z.string(),
  }),
  z.object({
    type: z.literal('file_mutation_approval'),
    title: z.string(),
    preview: z.string(),
    stats: lenient(FileMutationApprovalStatsSchema),
  }),
  z.object({
    type: z.literal('app_action_approval'),
    action: z.string(),
    title: z.string(),
    preview: z.string(),
    details: lenient(AppActionApprovalDetailsSchema),
  }),
])
export type ToolCallPauseReason = z.infer<typeof ToolCallPauseReasonSchema>

export const MessageToolCallPartSchema = z.object({
  type: z.literal('tool-call'),
  /** Issued, finished, failed (`result` then holds an `error` text), or waiting for the user. */
  state: z.enum(['call', 'result', 'error', 'paused']),
  toolCallId: z.string(),
  toolName: z.string(),
  args: z.unknown().optional(),
  providerMetadata: lenient(MessageProviderMetadataSchema),
  resultProviderMetadata: lenient(MessageProviderMetadataSchema),
  /** The provider ran the tool itself. */
  providerExecuted: z.boolean().optional(),
  /** The model step that issued the call. */
  stepIndex: lenient(z.number()),
  result: z.unknown().optional(),
  startTime: z.number().optional(),
  duration: z.number().optional(),
  pauseReason: ToolCallPauseReasonSchema.optional(),
  /** Where the full result is, when `result` holds only a preview. */
  resultStorageKey: z.string().optional(),
  resultImageStorageKey: z.string().optional(),
  resultImageMediaType: z.string().optional(),
})
export type MessageToolCallPart = z.infer<typeof MessageToolCallPartSchema>

export const MessageContentPartSchema = z.discriminatedUnion('type', [
  MessageTextPartSchema,
  MessageImagePartSchema,
  MessageInfoPartSchema,
  MessageAgentModeSuggestionPartSchema,
  MessageReasoningPartSchema,
  MessageToolCallPartSchema,
])
export type MessageContentPart = z.infer<typeof MessageContentPartSchema>

// Attachments

export const MessageFileSchema = z.object({
  /** The storage key of the parsed text, or the file's name without one. */
  id: z.string(),
  name: z.string(),
  /** The media type that the picker reported. */
  fileType: z.string(),
  /** Which parser made the text: "local", "parlane-ai", "mineru" or "sandbox-raw". */
  parserType: z.string().optional(),
  url: z.string().optional(),
  /** The parsed text. */
  storageKey: z.string().optional(),
  localPath: z.string().optional(),
  /** The file itself, as a data URL. */
  rawStorageKey: z.string().optional(),
  parlaneAIFileUUID: z.string().optional(),
  /** The text goes into the prompt, or the file is indexed and searched. */
  ragMode: z.enum(['inline', 'session-retrieval']).optional(),
  sessionAttachmentId: z.number().optional(),
  sessionAttachmentAvailability: z.enum(['allowed', 'blocked']).optional(),
  sessionAttachmentIndexStatus: z.enum(['pending', 'indexing', 'ready', 'failed']).optional(),
  sessionAttachmentBlockedReason: z.string().optional(),
  sessionAttachmentWarningReason: z.string().optional(),
  /** Read where the index status is absent. */
  sessionAttachmentStatus: z.enum(['pending', 'indexing', 'ready', 'failed']).optional(),
  sessionAttachmentChunkCount: z.number().optional(),
  sessionAttachmentIndexingStage: z.enum(['queued', 'chunking', 'embedding', 'finalizing', 'ready']).optional(),
  sessionAttachmentTotalChunks: z.number().optional(),
  sessionAttachmentEmbeddedChunks: z.number().optional(),
  tokenCountMap: lenient(TokenCountMapSchema),
  tokenCalculatedAt: TokenCalculatedAtSchema.optional(),
  lineCount: z.number().optional(),
  byteLength: z.number().optional(),
})
export type MessageFile = z.infer<typeof MessageFileSchema>

export const MessageLinkSchema = z.object({
  /** The storage key of the page's text, or its address without one. */
  id: z.string(),
  url: z.string(),
  title: z.string(),
  storageKey: z.string().optional(),
  parlaneAILinkUUID: z.string().optional(),
  tokenCountMap: TokenCountMapSchema.optional(),
  tokenCalculatedAt: TokenCalculatedAtSchema.optional(),
  lineCount: z.number().optional(),
  byteLength: z.number().optional(),
})
export type MessageLink = z.infer<typeof MessageLinkSchema>

/** The picture entry of old messages; newer ones have image parts. */
const MessagePictureSchema = z.object({
  url: z.string().optional(),
  storageKey: z.string().optional(),
  loading: z.boolean().optional(),
})
export type MessagePicture = z.infer<typeof MessagePictureSchema>

// The message

/** What a reply is busy with. */
export const MessageStatusSchema = z.discriminatedUnion('type', [
  z.object({ type: z.literal('sending_file'), mode: z.enum(['local', 'advanced']).optional() }),
  z.object({ type: z.literal('loading_webpage'), mode: z.enum(['local', 'advanced']).optional() }),
  z.object({
    type: z.literal('retrying'),
    attempt: z.number(),
    maxAttempts: z.number(),
    error: z.string().optional(),
  }),
  z.object({
    type: z.literal('preparing_tool_call'),
    toolName: z.string().optional(),
    progress: z.object({ kind: z.enum(['size_kb', 'lines']), value: z.number() }).optional(),
  }),
])
export type MessageStatusEntry = z.infer<typeof MessageStatusSchema>

/** A finished task of the background that this message reports. */
export const MessageBackgroundTaskSchema = z.object({
  id: z.string(),
  type: z.literal('image_generation'),
  status: z.enum(['completed', 'failed']),
  recordId: z.string(),
  startedAt: z.number(),
  finishedAt: z.number(),
  elapsedMs: z.number(),
  summary: z.string(),
})
export type MessageBackgroundTask = z.infer<typeof MessageBackgroundTaskSchema>

export const MessageUsageSchema = z.object({
  inputTokens: lenient(z.number()),
  outputTokens: lenient(z.number()),
  totalTokens: lenient(z.number()),
  reasoningTokens: lenient(z.number()),
  cachedInputTokens: lenient(z.number()),
})
export type MessageUsage = z.infer<typeof MessageUsageSchema>

export const MessageSchema = z.object({
  id: z.string(),
  role: z.enum(MessageRoleEnum),
  name: z.string().optional(),
  generating: z.boolean().optional(),
  aiProvider: ModelProviderSchema.optional(),
  /** The model's display name; `modelId` is what the provider calls it. */
  model: z.string().optional(),
  modelId: z.string().optional(),
  style: z.string().optional(),
  files: z.array(MessageFileSchema).optional(),
  links: z.array(MessageLinkSchema).optional(),
  /** The old place of reasoning, which now stands in content parts. */
  reasoningContent: z.string().optional(),
  contentParts: z.array(MessageContentPartSchema),
  isStreamingMode: z.boolean().optional(),
  errorCode: z.number().optional(),
  error: z.string().optional(),
  errorExtra: z.record(z.string(), z.unknown()).optional(),
  status: z.array(MessageStatusSchema).optional(),
  backgroundTask: MessageBackgroundTaskSchema.optional(),
  /** The user sent it into a reply that was still running. */
  steered: z.boolean().optional(),
  wordCount: z.number().optional(),
  tokenCount: z.number().optional(),
  /** Of old replies; newer ones have `usage`. */
  tokensUsed: z.number().optional(),
  usage: lenient(MessageUsageSchema),
  timestamp: z.number().optional(),
  firstTokenLatency: z.number().optional(),
  generationDuration: z.number().optional(),
  /** The provider's reason, or "steered", "canceled", "tool-call-paused" or "agent-mode-suggested". */
  finishReason: z.string().optional(),
  tokenCountMap: TokenCountMapSchema.optional(),
  tokenCalculatedAt: TokenCalculatedAtSchema.optional(),
  tokenCountApproximate: TokenCountApproximateSchema.optional(),
  /** Last change of the text; counts made before it are stale. */
  updatedAt: z.number().optional(),
  isSummary: z.boolean().optional(),
  /**
   * Others may speak in it: the prompt of this reply held texts that people have neither written nor read, as tools and
   * skills bring them, or people have pasted a longer text into their message.
   */
  isToldByOthers: z.boolean().optional(),
  /** Ends what was copied from another chat, the one of `forkedFromSessionId`. */
  isForkMarker: z.boolean().optional(),
  forkedFromSessionId: z.string().optional(),
})
export type Message = z.infer<typeof MessageSchema>

export function createMessage(role: MessageRole = MessageRoleEnum.User, text = ''): Message {
  return {
    id: crypto.randomUUID(),
    role,
    contentParts: text ? [{ type: 'text', text }] : [],
    timestamp: Date.now(),
  }
}

/** The same message under a new id; all else is shared. */
export function copyMessage(message: Message): Message {
  return { ...message, id: crypto.randomUUID() }
}

export function copyMessagesWithMapping(messages: readonly Message[]) {
  const idMapping = new Map<string, string>()
  const copies = messages.map(message => {
    const copy = copyMessage(message)
    idMapping.set(message.id, copy.id)
    return copy
  })
  return { messages: copies, idMapping }
}
