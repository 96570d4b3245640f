import { z } from 'zod'
import { lenient } from '../lenient'

/** Ids of the built-in providers. Providers that the user defines have ids of their own. */
export const ModelProviderEnum = {
  ParlaneAI: 'parlane-ai',
  OpenAI: 'openai',
  OpenAIResponses: 'openai-responses',
  Azure: 'azure',
  GLM: 'chatglm-6b',
  Claude: 'claude',
  Gemini: 'gemini',
  Qwen: 'qwen',
  QwenPortal: 'qwen-portal',
  MiniMax: 'minimax',
  MiniMaxCN: 'minimax-cn',
  Moonshot: 'moonshot',
  MoonshotCN: 'moonshot-cn',
  Ollama: 'ollama',
  Groq: 'groq',
  DeepSeek: 'deepseek',
  SiliconFlow: 'siliconflow',
  VolcEngine: 'volcengine',
  MistralAI: 'mistral-ai',
  LMStudio: 'lm-studio',
  Perplexity: 'perplexity',
  XAI: 'xAI',
  OpenRouter: 'openrouter',
  Bedrock: 'bedrock',
  VercelAIGateway: 'vercel-ai-gateway',
  OpenCodeGo: 'opencode-go',
  OpenCodeZen: 'opencode-zen',
  TencentHunyuan: 'tencent-hunyuan',
  XiaomiMiMo: 'xiaomi-mimo',
  LongCat: 'longcat',
  ZhipuGLMCodingPlan: 'zhipu-glm-coding-plan',
  Custom: 'custom',
} as const
export type ModelProviderEnum = (typeof ModelProviderEnum)[keyof typeof ModelProviderEnum]

/** Any provider id: a built-in one, or that of a provider which the user defined. */
export const ModelProviderSchema = z.string()

/** The families of API that a provider can speak. */
export const ModelProviderType = {
  ParlaneAI: 'parlane-ai',
  OpenAI: 'openai',
  Gemini: 'gemini',
  Claude: 'claude',
  OpenAIResponses: 'openai-responses',
} as const
export type ModelProviderType = (typeof ModelProviderType)[keyof typeof ModelProviderType]

export const ProviderModelInfoSchema = z.object({
  modelId: z.string(),
  /** The owning provider, where a list mixes providers. */
  providerId: lenient(z.string()),
  type: lenient(z.enum(['chat', 'embedding', 'rerank', 'image'])),
  /** Overrides the request format of the provider's family. */
  apiStyle: lenient(z.enum(['google', 'openai', 'openai-responses', 'anthropic'])),
  nickname: lenient(z.string()),
  labels: lenient(z.array(z.string()), () => []),
  capabilities: lenient(z.array(z.enum(['vision', 'reasoning', 'tool_use', 'web_search'])), () => []),
  /** Tokens. */
  contextWindow: lenient(z.number()),
  /** Tokens. */
  maxOutput: lenient(z.number()),
})
export type ProviderModelInfo = z.infer<typeof ProviderModelInfoSchema>
export type ModelType = NonNullable<ProviderModelInfo['type']>
export type ModelApiStyle = NonNullable<ProviderModelInfo['apiStyle']>
export type ModelCapability = NonNullable<ProviderModelInfo['capabilities']>[number]

export const OAuthCredentialsSchema = z.object({
  accessToken: z.string(),
  refreshToken: lenient(z.string()),
  /** Milliseconds since the epoch. */
  expiresAt: lenient(z.number()),
  /** What the provider's sign-in returns beside the tokens, an account id for example. */
  extra: lenient(z.record(z.string(), z.unknown())),
})
export type OAuthCredentials = z.infer<typeof OAuthCredentialsSchema>

/** What the user keeps for one provider. */
export const ProviderSettingsSchema = z.object({
  apiKey: lenient(z.string()),
  apiHost: lenient(z.string()),
  /** Appended to the host, "/chat/completions" for example. */
  apiPath: lenient(z.string()),
  /** Absent: the provider's default list. */
  models: lenient(z.array(ProviderModelInfoSchema)),
  /** Ids of models that the user took off the list. */
  excludedModels: lenient(z.array(z.string())),
  useProxy: lenient(z.boolean()),
  oauth: lenient(OAuthCredentialsSchema),
  /** Which of key and sign-in the requests use. */
  activeAuthMode: lenient(z.enum(['apikey', 'oauth'])),

  // Azure OpenAI
  endpoint: lenient(z.string()),
  deploymentName: lenient(z.string()),
  dalleDeploymentName: lenient(z.string()),
  apiVersion: lenient(z.string()),

  // Amazon Bedrock
  accessKey: lenient(z.string()),
  secretKey: lenient(z.string()),
  sessionToken: lenient(z.string()),
  region: lenient(z.string()),
})
export type ProviderSettings = z.infer<typeof ProviderSettingsSchema>

const ProviderUrlsSchema = z.object({
  website: z.string().nullish(),
  /** The page where a key is obtained. */
  apiKey: z.string().nullish(),
  docs: z.string().nullish(),
  /** The page that lists the provider's models. */
  models: z.string().nullish(),
})
export type ProviderUrls = z.infer<typeof ProviderUrlsSchema>

const baseInfo = {
  name: z.string(),
  type: z.enum(ModelProviderType).catch(ModelProviderType.OpenAI),
  description: lenient(z.string()),
  urls: lenient(ProviderUrlsSchema),
  defaultSettings: lenient(ProviderSettingsSchema),
}

export const BuiltinProviderBaseInfoSchema = z.object({
  id: z.enum(ModelProviderEnum),
  isCustom: lenient(z.literal(false)),
  ...baseInfo,
})

export const CustomProviderBaseInfoSchema = z.object({
  id: z.string(),
  isCustom: z.literal(true),
  ...baseInfo,
  iconUrl: lenient(z.string()),
})
export type CustomProviderBaseInfo = z.infer<typeof CustomProviderBaseInfoSchema>

/** What every provider has in common: those in the registry and those that the user defined. */
export interface ProviderBaseInfo {
  id: string
  name: string
  type: ModelProviderType
  isCustom?: boolean
  description?: string
  urls?: ProviderUrls
  defaultSettings?: ProviderSettings
  iconUrl?: string
}
