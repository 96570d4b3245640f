// Whose model it is, told by its id alone: the same model goes by different providers.

/** The first that matches gives the brand. */
const MODEL_BRAND_PATTERNS = [
  ['openai', /\b(o1|o3|o4|gpt|chatgpt)/i],
  ['claude', /claude/i],
  ['gemini', /gemini/i],
  ['deepseek', /deepseek/i],
  ['qwen', /qwen|qwq|qvq/i],
  ['meta', /llama/i],
  ['mistral', /(mis|mix|minis|magis)tral|codestral/i],
  ['moonshot', /moonshot/i],
  ['kimi', /kimi/i],
  ['chatglm', /glm/i],
  ['zhipu', /zhipu/i],
  ['doubao', /doubao|ep-202/i],
  ['baichuan', /baichuan/i],
  ['yi', /yi-/i],
  ['hunyuan', /hunyuan|(^|[/:_.-])hy4($|[/:_.-])/i],
  ['minimax', /minimax|abab/i],
  ['stepfun', /step-/i],
  ['cohere', /cohere|command-r/i],
  ['grok', /grok/i],
  ['perplexity', /perplexity|sonar/i],
  ['xiaomi', /(^|[/:_-])(mimo|xiaomi)($|[/:_-])/i],
  ['longcat', /longcat/i],
] as const satisfies [string, RegExp][]

export type ModelBrand = (typeof MODEL_BRAND_PATTERNS)[number][0]

export function matchModelBrand(modelId: string | undefined): ModelBrand | undefined {
  return MODEL_BRAND_PATTERNS.find(([, pattern]) => modelId && pattern.test(modelId))?.[0]
}
