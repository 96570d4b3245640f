/*
 * Gathers the provider definitions into one ordered array and derives the type of their ids from
 * it. The definitions are imported constants, so the array is complete as soon as this module has
 * loaded. A provider joins by being imported here and placed in the array; the id type then
 * follows without a second edit.
 */
import { azure } from './built-in/azure'
import { bedrock } from './built-in/bedrock'
import { claude } from './built-in/claude'
import { deepseek } from './built-in/deepseek'
import { gemini } from './built-in/gemini'
import { githubCopilot } from './built-in/github-copilot'
import { glm } from './built-in/glm'
import { groq } from './built-in/groq'
import { lmStudio } from './built-in/lm-studio'
import { longcat } from './built-in/longcat'
import { minimax, minimaxCN } from './built-in/minimax'
import { mistralAI } from './built-in/mistral-ai'
import { moonshot, moonshotCN } from './built-in/moonshot'
import { ollama } from './built-in/ollama'
import { openai } from './built-in/openai'
import { openaiResponses } from './built-in/openai-responses'
import { opencodeGo } from './built-in/opencode-go'
import { opencodeZen } from './built-in/opencode-zen'
import { openrouter } from './built-in/openrouter'
import { parlaneAI } from './built-in/parlane-ai'
import { perplexity } from './built-in/perplexity'
import { qwen } from './built-in/qwen'
import { qwenPortal } from './built-in/qwen-portal'
import { siliconflow } from './built-in/siliconflow'
import { tencentHunyuan } from './built-in/tencent-hunyuan'
import { vercelAIGateway } from './built-in/vercel-ai-gateway'
import { volcengine } from './built-in/volcengine'
import { xai } from './built-in/xai'
import { xiaomiMiMo } from './built-in/xiaomi-mimo'
import { zhipuGLMCodingPlan } from './built-in/zhipu-glm-coding-plan'
import type { BuiltInProvider } from './provider-definition'

/** In the order in which people see them. `shared/models/providers/create-model.ts` says how each is asked. */
export const BUILT_IN_PROVIDERS = [
  parlaneAI,
  openai,
  openaiResponses,
  gemini,
  claude,
  deepseek,
  qwen,
  qwenPortal,
  minimax,
  minimaxCN,
  moonshot,
  moonshotCN,
  siliconflow,
  openrouter,
  ollama,
  lmStudio,
  azure,
  groq,
  xai,
  mistralAI,
  perplexity,
  volcengine,
  glm,
  githubCopilot,
  opencodeGo,
  opencodeZen,
  bedrock,
  vercelAIGateway,
  tencentHunyuan,
  xiaomiMiMo,
  longcat,
  zhipuGLMCodingPlan,
] satisfies BuiltInProvider[]

/**
 * Indexing the array's type with `number` gives the union of its element types, and `['id']` picks
 * out their id types. This works on the inferred types because the array is checked with
 * `satisfies`; annotating it as `BuiltInProvider[]` would replace them with the general `id` type
 * of `BuiltInProvider`.
 */
export type BuiltInProviderId = (typeof BUILT_IN_PROVIDERS)[number]['id']
