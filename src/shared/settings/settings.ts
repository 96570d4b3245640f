import { z } from 'zod'
import { lenient } from '../lenient'
import { ORVENNA_PROVIDER, ORVENNA_PROVIDER_ID, ORVENNA_PROVIDER_SETTINGS } from '../providers/orvenna'
import { CustomProviderBaseInfoSchema, ProviderSettingsSchema } from '../providers/provider-records'
import { createInitialRecord, initially } from './initial-values'
import { InterfaceColorPresetSchema, InterfaceColorsSchema } from './interface-colors'
import { LANGUAGES } from './languages'
import { DEFAULT_SYSTEM_PROMPT } from './prompts'
import { GlobalSessionSettingsSchema, MEMORY_STATE_TOKEN_MAX_CHARS } from './session-settings'
import { createDefaultShortcuts, ShortcutSettingSchema } from './shortcuts'

export const Theme = { Dark: 0, Light: 1, System: 2 } as const
export type Theme = (typeof Theme)[keyof typeof Theme]

export const ModelSelectionSchema = z.object({ provider: z.string(), model: z.string() })
export type ModelSelection = z.infer<typeof ModelSelectionSchema>

export const DefaultModelSelectionSchema = lenient(ModelSelectionSchema)

// Extensions

export const DocumentParserConfigSchema = z.object({
  type: z.enum(['none', 'local', 'parlane-ai', 'mineru']),
  mineru: z.object({ apiToken: z.string() }).optional(),
})
export type DocumentParserConfig = z.infer<typeof DocumentParserConfigSchema>

const WebSearchSettingsSchema = z.object({
  /** "build-in" is the search of the hosted service. */
  provider: initially(z.enum(['build-in', 'bing', 'tavily', 'bocha', 'querit', 'searxng']).catch('build-in'), 'bing'),
  tavilyApiKey: initially(z.string().optional(), ''),
  bochaApiKey: initially(z.string().optional(), ''),
  queritApiKey: initially(z.string().optional(), ''),
  queritMaxResults: initially(z.number().optional(), 5),
  queritTimeRange: initially(z.string().nullish(), 'none'),
  searxngBaseUrl: initially(z.string().optional(), ''),
})
export type WebSearchSettings = z.infer<typeof WebSearchSettingsSchema>
export type WebSearchProvider = WebSearchSettings['provider']

const KnowledgeBaseModelSchema = z.object({ modelId: z.string(), providerId: z.string() }).nullish()

export const ExtensionSettingsSchema = z.object({
  webSearch: WebSearchSettingsSchema,
  /** Stored but not read: retrieval takes `defaultEmbeddingModel` and `defaultRerankModel`. */
  knowledgeBase: initially(
    z
      .object({ models: z.object({ embedding: KnowledgeBaseModelSchema, rerank: KnowledgeBaseModelSchema }) })
      .optional(),
    () => ({ models: {} }),
  ),
  /** Absent: the default of the platform. */
  documentParser: DocumentParserConfigSchema.optional(),
})

// MCP servers

/** Files written by hand or by other programs hold ports and switches as such: `"args": ["--port", 8080]`. */
const WordSchema = z.preprocess(
  value => (typeof value === 'number' || typeof value === 'boolean' ? String(value) : value),
  z.string(),
)

export const MCPStdioTransportConfigSchema = z.object({
  type: z.literal('stdio'),
  command: z.string(),
  args: z.array(WordSchema),
  env: z.record(z.string(), WordSchema).optional(),
})
export type MCPStdioTransportConfig = z.infer<typeof MCPStdioTransportConfigSchema>

export const MCPTransportConfigSchema = z.discriminatedUnion('type', [
  MCPStdioTransportConfigSchema,
  z.object({
    type: z.literal('http'),
    url: z.string(),
    headers: z.record(z.string(), z.string()).optional(),
  }),
])
export type MCPTransportConfig = z.infer<typeof MCPTransportConfigSchema>

export const MCPServerConfigSchema = z.object({
  id: z.string(),
  name: z.string(),
  enabled: z.boolean(),
  protocolMode: lenient(z.enum(['auto', 'legacy'])),
  transport: MCPTransportConfigSchema,
  /** People have switched it on where all of it stands, or have written it. */
  isKnown: lenient(z.boolean()),
})
export type MCPServerConfig = z.infer<typeof MCPServerConfigSchema>

export const MCPOAuthStateSchema = z.object({
  clientInformation: z.record(z.string(), z.unknown()).optional(),
  tokens: z.record(z.string(), z.unknown()).optional(),
  codeVerifier: z.string().optional(),
})
export type MCPOAuthState = z.infer<typeof MCPOAuthStateSchema>

export const MCPSettingsSchema = z.object({
  servers: initially(z.array(MCPServerConfigSchema), () => []),
  enabledBuiltinServers: initially(z.array(z.string()), () => []),
  /** By server id. */
  oauth: lenient(z.record(z.string(), MCPOAuthStateSchema)),
})
export type MCPSettings = z.infer<typeof MCPSettingsSchema>

// Skills

export const DEFAULT_ENABLED_BUILTIN_SKILL_NAMES = ['parlane-product-info', 'loftwell'] as const

export const SkillSettingsSchema = z.object({
  enabledSkillNames: z.array(z.string()).default(() => [...DEFAULT_ENABLED_BUILTIN_SKILL_NAMES]),
  /** Translates names, descriptions and error messages of skills into the interface language. */
  translationEnabled: z.boolean().default(true),
  builtinDefaultsInitialized: initially(z.boolean().default(false), true),
  /** Skills that were switched on once by default, so that one which the user turned off stays off. */
  appliedDefaultBuiltinSkillNames: z.array(z.string()).default(() => [...DEFAULT_ENABLED_BUILTIN_SKILL_NAMES]),
})
export type SkillSettings = z.infer<typeof SkillSettingsSchema>

export function createDefaultSkillSettings(): SkillSettings {
  return createInitialRecord(SkillSettingsSchema)
}

// Published pages

export const LoftwellPublicationSchema = z.object({
  slug: z.string(),
  url: z.string(),
  visibility: z.enum(['unlisted', 'public']),
  uniqueId: z.string().optional(),
  /** Milliseconds since the epoch. */
  updatedAt: z.number(),
})
export type LoftwellPublication = z.infer<typeof LoftwellPublicationSchema>

export const DEFAULT_COMPACTION_THRESHOLD = 0.6

/**
 * Everything that the user can set. A new installation has what stands here in the place of a missing or unreadable
 * value; `initially` says where it has another, or where a record may lack the field.
 */
export const SettingsSchema = GlobalSessionSettingsSchema.extend({
  // Providers and models
  /** The credential that requests to the hosted service carry. */
  serviceKey: z.string().optional(),
  /** By provider id. */
  providers: initially(lenient(z.record(z.string(), ProviderSettingsSchema)), () => ({
    [ORVENNA_PROVIDER_ID]: structuredClone(ORVENNA_PROVIDER_SETTINGS),
  })),
  customProviders: initially(lenient(z.array(CustomProviderBaseInfoSchema)), () => [structuredClone(ORVENNA_PROVIDER)]),
  favoritedModels: lenient(z.array(ModelSelectionSchema)),
  defaultChatModel: initially(lenient(ModelSelectionSchema), createDefaultModel),
  /** Names chats and threads, and is asked whether a first message calls for work mode. */
  threadNamingModel: initially(lenient(ModelSelectionSchema), createDefaultModel),
  /** Turns a question into search terms. */
  searchTermConstructionModel: lenient(ModelSelectionSchema),
  /** Reads the text out of images for models that see none. */
  ocrModel: lenient(ModelSelectionSchema),
  defaultEmbeddingModel: DefaultModelSelectionSchema,
  defaultRerankModel: DefaultModelSelectionSchema,

  // Chats
  showWordCount: lenient(z.boolean(), () => false),
  showTokenCount: lenient(z.boolean(), () => false),
  showTokenUsed: lenient(z.boolean(), () => true),
  showModelName: lenient(z.boolean(), () => true),
  showMessageTimestamp: lenient(z.boolean(), () => false),
  showFirstTokenLatency: lenient(z.boolean(), () => false),
  showAvatar: lenient(z.boolean(), () => true),
  hideSystemPromptMessage: lenient(z.boolean(), () => false),
  messageLayout: lenient(z.enum(['left', 'bubble']), () => 'bubble' as const),
  autoScrollNewMessagesToTop: z.boolean().default(false),
  enableMarkdownRendering: z.boolean().default(true),
  enableMermaidRendering: z.boolean().default(true),
  enableLaTeXRendering: z.boolean().default(true),
  /** Adds the current model and the conversation's start to the system prompt. */
  injectDefaultMetadata: z.boolean().default(true),
  autoPreviewArtifacts: z.boolean().default(false),
  autoCollapseCodeBlock: z.boolean().default(true),
  pasteLongTextAsAFile: z.boolean().default(true),
  autoGenerateTitle: z.boolean().default(true),
  autoCompaction: z.boolean().default(true),
  /** The share of the context window at which compaction starts. */
  compactionThreshold: z.number().min(0.4).max(0.9).default(DEFAULT_COMPACTION_THRESHOLD),
  /** Absent or blank: the built-in prompt. */
  compactionPrompt: z.string().optional(),
  pauseOnToolCallLimit: z.boolean().default(true),
  /** The system message of a new chat; empty means none. */
  defaultPrompt: initially(z.string().optional(), DEFAULT_SYSTEM_PROMPT),
  /** Absent counts as on. */
  memoryEnabled: lenient(z.boolean()),
  /** New whenever memory is switched on or off. */
  memoryStateToken: lenient(z.string().max(MEMORY_STATE_TOKEN_MAX_CHARS)),

  // Appearance and application
  theme: initially(z.enum(Theme), Theme.System),
  interfaceColors: InterfaceColorsSchema,
  interfaceColorPresets: z.array(InterfaceColorPresetSchema).default(() => []),
  language: initially(z.enum(LANGUAGES), 'zh-Hans'),
  /** The language has been taken from the system once. */
  languageInited: z.boolean().optional(),
  fontSize: z.number().catch(14),
  spellCheck: initially(z.boolean().optional(), true),
  /** Absent counts as "home". */
  startupPage: z.enum(['home', 'session']).optional(),
  proxy: z.string().optional(),
  allowReportingAndTracking: initially(z.boolean().optional(), false),
  /** Avatars and the background are storage keys; empty means none. */
  userAvatarKey: initially(z.string().optional(), ''),
  defaultAssistantAvatarKey: initially(z.string().optional(), ''),
  backgroundImageKey: initially(z.string().optional(), ''),
  backgroundImageOpacity: z.number().min(0).max(1).catch(0.16),
  autoLaunch: z.boolean().default(false),
  autoUpdate: initially(z.boolean().default(true), false),
  betaUpdate: z.boolean().default(false),
  parlaneAIDesktopPromptDismissed: z.boolean().default(false),
  shortcuts: initially(ShortcutSettingSchema, createDefaultShortcuts),

  // Extensions, tools and publishing
  extension: ExtensionSettingsSchema,
  mcp: MCPSettingsSchema,
  skills: SkillSettingsSchema.catch(createDefaultSkillSettings),
  /** Kept with the e-mail address of the account that it was made for. */
  loftwellPublishKey: lenient(z.object({ email: z.string(), key: z.string() })),
  /** The published page of each artifact. */
  loftwellSlugs: lenient(z.record(z.string(), z.string())),
  /** By chat id. */
  loftwellSessionPublications: lenient(z.record(z.string(), z.array(LoftwellPublicationSchema))),
})
export type Settings = z.infer<typeof SettingsSchema>

function createDefaultModel(): ModelSelection {
  return { provider: ORVENNA_PROVIDER_ID, model: 'gpt-6-luna' }
}
