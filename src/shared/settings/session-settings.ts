import { z } from 'zod'
import { lenient } from '../lenient'
import { initially } from './initial-values'

export const SESSION_PROMPT_CONTEXT_SNAPSHOT_VERSION = 1

/** A longer persona is cut with a marker in the prompt; the stored one is cut at twice this. */
export const SOUL_MAX_CHARS = 16_000
export const COPILOT_PROMPT_MAX_CHARS = 40_000
export const MEMORY_MAX_ENTRIES = 100
export const MEMORY_ENTRY_MAX_CHARS = 1000
/** Memories go into the prompt only while their section stays under this. */
export const MEMORY_PROMPT_MAX_CHARS = 8000
export const MEMORY_STATE_TOKEN_MAX_CHARS = 128
/** Two tokens and the colon between them. */
export const EFFECTIVE_MEMORY_STATE_TOKEN_MAX_CHARS = 2 * MEMORY_STATE_TOKEN_MAX_CHARS + 1

/** Where the agent's file tools read and edit the persona. */
export const SOUL_VIRTUAL_PATH = 'parlane://SOUL.md'

/** From the most careful to the least. */
export const COMMAND_APPROVAL_MODES = ['always_ask', 'smart', 'full_access'] as const
export type CommandApprovalMode = (typeof COMMAND_APPROVAL_MODES)[number]

/** The part of a chat's settings that the application's settings hold as defaults for new chats. */
export const GlobalSessionSettingsSchema = z.object({
  /** Earlier messages that go to the model; absent means all. */
  maxContextMessageCount: lenient(z.number()),
  temperature: lenient(z.number()),
  topP: lenient(z.number()),
  maxTokens: lenient(z.int().min(1)),
  /** Absent counts as true. */
  stream: initially(
    lenient(z.boolean(), () => true),
    undefined,
  ),
})

const ThinkingSchema = z.object({
  type: z.enum(['enabled', 'disabled']).default('enabled'),
})

export const ClaudeParamsSchema = z.object({
  thinking: lenient(ThinkingSchema.extend({ budgetTokens: lenient(z.number()) })),
  effort: lenient(z.enum(['low', 'medium', 'high', 'xhigh', 'max'])),
})
export type ClaudeParams = z.infer<typeof ClaudeParamsSchema>

export const OpenAIParamsSchema = z.object({
  reasoningEffort: lenient(z.enum(['none', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max'])),
  reasoningSummary: lenient(z.enum(['auto', 'concise', 'detailed'])),
  include: lenient(z.array(z.string())),
  forceReasoning: lenient(z.boolean()),
})
export type OpenAIParams = z.infer<typeof OpenAIParamsSchema>

export const GoogleParamsSchema = z.object({
  thinkingConfig: z.object({
    thinkingBudget: lenient(z.number()),
    thinkingLevel: lenient(z.enum(['minimal', 'low', 'medium', 'high'])),
    includeThoughts: lenient(z.boolean(), () => true),
  }),
})
export type GoogleParams = z.infer<typeof GoogleParamsSchema>

export const DeepSeekParamsSchema = z.object({
  thinking: lenient(ThinkingSchema),
  reasoningEffort: lenient(z.enum(['low', 'medium', 'high', 'xhigh', 'max'])),
})

/** Names in snake case are those that the providers' request bodies use. */
export const ReasoningOptionsSchema = z.object({
  effort: lenient(z.enum(['minimal', 'low', 'medium', 'high'])),
  max_tokens: lenient(z.number()),
  enabled: lenient(z.boolean()),
  exclude: lenient(z.boolean()),
})

export const OpenAICompatibleParamsSchema = z.object({
  reasoningEffort: lenient(z.string()),
  reasoning: lenient(ReasoningOptionsSchema),
  include: lenient(z.array(z.string())),
  enable_thinking: lenient(z.boolean()),
  thinking_budget: lenient(z.number()),
})

export const OpenRouterParamsSchema = z.object({
  reasoning: lenient(ReasoningOptionsSchema),
})

/** Reasoning options, one entry for each API family. */
export const ProviderOptionsSchema = z.object({
  claude: ClaudeParamsSchema.optional(),
  openai: OpenAIParamsSchema.optional(),
  google: GoogleParamsSchema.optional(),
  deepseek: DeepSeekParamsSchema.optional(),
  openaiCompatible: OpenAICompatibleParamsSchema.optional(),
  openrouter: OpenRouterParamsSchema.optional(),
})
export type ProviderOptions = z.infer<typeof ProviderOptionsSchema>

export const AgentModeEntrySchema = z.object({
  value: z.enum(['auto', 'on', 'off']),
  /** Work mode was forced on, for the reason beside it. */
  locked: z.boolean(),
  lockReason: z.enum(['file_upload', 'load_skill', 'message_sent']).nullable(),
})
export type WorkModeEntry = z.infer<typeof AgentModeEntrySchema>
export type WorkModeValue = WorkModeEntry['value']
export type WorkModeLockReason = NonNullable<WorkModeEntry['lockReason']>

export const MemoryEntrySchema = z.object({
  id: z.string(),
  content: z.string(),
  /** Milliseconds since the epoch. */
  createdAt: z.number(),
  /** A model that had read texts of others has saved it, and nobody was asked. */
  isUnread: lenient(z.boolean()),
})
export type MemoryEntry = z.infer<typeof MemoryEntrySchema>

/** Persona, memories and workspace instructions as they were when a conversation first built its system prompt. */
export const SessionPromptContextSnapshotSchema = z.object({
  version: z.number(),
  soul: z.string(),
  /** As with a memory. */
  soulIsUnread: lenient(z.boolean()),
  memories: z.array(MemoryEntrySchema),
  /** The copilot whose own memory was used. */
  memoryCopilotId: lenient(z.string()),
  /** Absent counts as on. */
  memoryEnabled: lenient(z.boolean()),
  memoryStateToken: lenient(z.string().max(EFFECTIVE_MEMORY_STATE_TOKEN_MAX_CHARS)),
  workspaceInstructions: z.string(),
  workspaceDirectories: z.array(z.string()),
  /** Milliseconds since the epoch. */
  capturedAt: z.number(),
  capturedUtcOffsetMinutes: lenient(z.number()),
  scope: lenient(z.enum(['chat', 'agent'])),
  /** The version of the agent tool descriptions that the prompt was written for. */
  agentToolContractVersion: lenient(z.union([z.literal(1), z.literal(2)])),
  copilotPersona: lenient(z.string()),
})
export type SessionPromptContextSnapshot = z.infer<typeof SessionPromptContextSnapshotSchema>

/** Its name is the one that it had then. */
export const ChosenKnowledgeBaseSchema = z.object({ id: z.number(), name: z.string() })
export type ChosenKnowledgeBase = z.infer<typeof ChosenKnowledgeBaseSchema>

export const SessionSettingsSchema = GlobalSessionSettingsSchema.extend({
  provider: lenient(z.string()),
  modelId: lenient(z.string()),
  claudePromptCacheTTL: lenient(z.enum(['5m', '1h'])),
  dalleStyle: lenient(z.enum(['vivid', 'natural']), () => 'vivid' as const),
  imageGenerateNum: lenient(z.number(), () => 1),
  providerOptions: lenient(ProviderOptionsSchema),
  /** The same options remembered for each model, by provider id, a colon and model id. */
  providerOptionsByModel: lenient(z.record(z.string(), ProviderOptionsSchema)),
  /** Overrides the application's setting, as does the next. */
  autoCompaction: lenient(z.boolean()),
  pauseOnToolCallLimit: lenient(z.boolean()),
  workingDirectories: lenient(z.array(z.string())),
  /** The earlier form of full access, read only while `commandApprovalMode` is absent. */
  agentFullAccess: lenient(z.boolean()),
  commandApprovalMode: lenient(z.enum(COMMAND_APPROVAL_MODES)),
  agentMode: lenient(AgentModeEntrySchema),
  /** Absent: `resolveWebBrowsingMode` decides. */
  webBrowsing: lenient(z.boolean()),
  /** Null, once people have let go of one: a choice that was stored in an older place no longer counts then. */
  knowledgeBase: lenient(ChosenKnowledgeBaseSchema.nullable()),
  /** That of the main thread; archived threads keep their own. */
  sessionPromptContextSnapshot: lenient(SessionPromptContextSnapshotSchema),
})
export type SessionSettings = z.infer<typeof SessionSettingsSchema>

export function resolveCommandApprovalMode(settings: SessionSettings): CommandApprovalMode {
  return settings.commandApprovalMode ?? (settings.agentFullAccess === true ? 'full_access' : 'smart')
}

/** What a chat goes by where neither it nor the application's settings say otherwise. */
export function chatSessionSettings() {
  return { maxContextMessageCount: Number.MAX_SAFE_INTEGER } satisfies SessionSettings
}
