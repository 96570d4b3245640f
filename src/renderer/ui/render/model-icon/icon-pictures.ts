// Pictures of brands, providers and services. Each is a file that the window loads when it shows the picture.
import azure from '@lobehub/icons-static-svg/icons/azure-color.svg'
import baichuan from '@lobehub/icons-static-svg/icons/baichuan-color.svg'
import bedrock from '@lobehub/icons-static-svg/icons/bedrock-color.svg'
import brave from '@lobehub/icons-static-svg/icons/brave-color.svg'
import chatglm from '@lobehub/icons-static-svg/icons/chatglm-color.svg'
import claude from '@lobehub/icons-static-svg/icons/claude-color.svg'
import cohere from '@lobehub/icons-static-svg/icons/cohere-color.svg'
import deepseek from '@lobehub/icons-static-svg/icons/deepseek-color.svg'
import doubao from '@lobehub/icons-static-svg/icons/doubao-color.svg'
import elevenlabs from '@lobehub/icons-static-svg/icons/elevenlabs.svg'
import exa from '@lobehub/icons-static-svg/icons/exa-color.svg'
import gemini from '@lobehub/icons-static-svg/icons/gemini-color.svg'
import githubCopilot from '@lobehub/icons-static-svg/icons/githubcopilot.svg'
import grok from '@lobehub/icons-static-svg/icons/grok.svg'
import groq from '@lobehub/icons-static-svg/icons/groq.svg'
import hunyuan from '@lobehub/icons-static-svg/icons/hunyuan-color.svg'
import kimi from '@lobehub/icons-static-svg/icons/kimi.svg'
import lmStudio from '@lobehub/icons-static-svg/icons/lmstudio.svg'
import longcat from '@lobehub/icons-static-svg/icons/longcat.svg'
import meta from '@lobehub/icons-static-svg/icons/meta-color.svg'
import minimax from '@lobehub/icons-static-svg/icons/minimax-color.svg'
import mistral from '@lobehub/icons-static-svg/icons/mistral-color.svg'
import moonshot from '@lobehub/icons-static-svg/icons/moonshot.svg'
import ollama from '@lobehub/icons-static-svg/icons/ollama.svg'
import openai from '@lobehub/icons-static-svg/icons/openai.svg'
import opencode from '@lobehub/icons-static-svg/icons/opencode.svg'
import openrouter from '@lobehub/icons-static-svg/icons/openrouter.svg'
import perplexity from '@lobehub/icons-static-svg/icons/perplexity-color.svg'
import pydantic from '@lobehub/icons-static-svg/icons/pydanticai-color.svg'
import qwen from '@lobehub/icons-static-svg/icons/qwen-color.svg'
import siliconflow from '@lobehub/icons-static-svg/icons/siliconcloud-color.svg'
import stepfun from '@lobehub/icons-static-svg/icons/stepfun-color.svg'
import tavily from '@lobehub/icons-static-svg/icons/tavily-color.svg'
import vercel from '@lobehub/icons-static-svg/icons/vercel.svg'
import volcengine from '@lobehub/icons-static-svg/icons/volcengine-color.svg'
import xai from '@lobehub/icons-static-svg/icons/xai.svg'
import xiaomi from '@lobehub/icons-static-svg/icons/xiaomimimo.svg'
import yi from '@lobehub/icons-static-svg/icons/yi.svg'
import zhipu from '@lobehub/icons-static-svg/icons/zhipu-color.svg'
import parlane from '../../../../../assets/icon.svg'
import type { BuiltInProviderId } from '../../../../shared/providers/built-in'
import type { ModelBrand } from './model-brands'

/**
 * The record type demands a picture for each name in `ModelBrand`, which is derived from the
 * pattern list in model-brands.ts. A brand added there without an entry here doesn't compile, so
 * `ModelIcon` can index this table without a check. The values are the strings that the svg
 * imports give, and `IconPicture` looks up the same strings in `SINGLE_COLOR_ICONS`: a picture
 * swapped here for one without colours has to be listed there too, or it won't follow the colour
 * of the text.
 */
export const BRAND_ICONS: Readonly<Record<ModelBrand, string>> = {
  openai,
  claude,
  gemini,
  deepseek,
  qwen,
  meta,
  mistral,
  moonshot,
  kimi,
  chatglm,
  zhipu,
  doubao,
  baichuan,
  yi,
  hunyuan,
  minimax,
  stepfun,
  cohere,
  grok,
  perplexity,
  xiaomi,
  longcat,
}

/**
 * Keyed by the exact ids of the built-in providers, so a new id in that type needs an entry before
 * this compiles. Several ids may share a picture, as `minimax` and `minimax-cn` do, and then share
 * its treatment in `SINGLE_COLOR_ICONS` as well. `ModelIcon` comes here only when the model id
 * matches no brand: "gpt-4o" offered by `azure` gets the picture of `openai`, not this one.
 */
const PROVIDER_ICONS: Readonly<Record<BuiltInProviderId, string>> = {
  azure,
  bedrock,
  'chatglm-6b': chatglm,
  claude,
  deepseek,
  gemini,
  'github-copilot': githubCopilot,
  groq,
  'lm-studio': lmStudio,
  longcat,
  minimax,
  'minimax-cn': minimax,
  'mistral-ai': mistral,
  moonshot,
  'moonshot-cn': moonshot,
  ollama,
  openai,
  'openai-responses': openai,
  'opencode-go': opencode,
  'opencode-zen': opencode,
  openrouter,
  'parlane-ai': parlane,
  perplexity,
  qwen,
  'qwen-portal': qwen,
  siliconflow,
  'tencent-hunyuan': hunyuan,
  'vercel-ai-gateway': vercel,
  volcengine,
  xAI: xai,
  'xiaomi-mimo': xiaomi,
  'zhipu-glm-coding-plan': chatglm,
}

/**
 * Keyed by plain strings, so the compiler doesn't notice a service without a logo; `getIcon`
 * answers undefined for it.
 */
const SERVICE_LOGOS: Readonly<Record<string, string>> = { brave, elevenlabs, exa, perplexity, pydantic, tavily }

/** The picture of a built-in provider. */
export function getProviderIconSrc(providerId: string): string | undefined {
  // Looks through the table's own entries, so any string may be asked for: "minimax-cn" finds its
  // pair and gives the second half, while an id that isn't built in finds nothing and gives
  // undefined. A name like "constructor", which each object inherits, isn't found either.
  return Object.entries(PROVIDER_ICONS).find(([id]) => id === providerId)?.[1]
}

/** The logo of a service whose tools people can add: "exa", "tavily" and the like. */
export function getIcon(service: string): string | undefined {
  // Without the check for an own key, "toString" would give an inherited function where the type
  // promises a string. Case counts: "exa" has a logo, "Exa" has none.
  return Object.hasOwn(SERVICE_LOGOS, service) ? SERVICE_LOGOS[service] : undefined
}

/** Files without colours of their own, which take that of the text around them. */
export const SINGLE_COLOR_ICONS: ReadonlySet<string | undefined> = new Set([
  elevenlabs,
  githubCopilot,
  grok,
  groq,
  kimi,
  lmStudio,
  longcat,
  moonshot,
  ollama,
  openai,
  opencode,
  openrouter,
  vercel,
  xai,
  xiaomi,
  yi,
])
