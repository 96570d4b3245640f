// What the id of a model tells about its family. Routers put the vendor and a slash before the id,
// so most patterns match at the start or right after a slash.

export const REASONING_MODEL_PATTERN = /(?:^|\/)deepseek-(?:flash(?:[._-]|$)|reasoner|r1|v[0-9.]+)/i
/**
 * The separator or end after the name keeps longer numbers out: "deepseek-v4-pro" matches,
 * "deepseek-v40" doesn't.
 */
export const REASONING_EFFORT_MODEL_PATTERN = /(?:^|\/)deepseek-(?:flash|v4)(?:[._-]|$)/i
/**
 * Not tied to the start or a slash, so it also finds the name in the middle of an id. The closing
 * word boundary makes "v3.2" match and "v32" not.
 */
export const WEAK_MODEL_PATTERN = /deepseek[-_]?(chat|reasoner|r1|v(?:0|1|2|3)(?:[._]\d+)?)\b/i
/** Exempt from the weak ones. */
export const STRONG_MODEL_PATTERN = /distill|vl\d/i

/**
 * The digits must be followed by a dot, a dash or the end: "gpt-5.2" gives 5, while "gpt-4o"
 * doesn't match and so counts as having no version.
 */
export const GPT_VERSION_PATTERN = /(?:^|\/)gpt-(\d+)(?=[.-]|$)/i
/** Those that take an effort beside GPT 5 and later. */
export const GPT_EFFORT_MODELS = [/(?:^|\/)gpt-oss(?:[.-]|$)/i, /(?:^|\/)o[1-9](?:[.-]|$)/i]
/**
 * Takes out chat variants that the version number alone would let in, such as "gpt-5-chat-latest".
 */
export const GPT_NON_REASONING_CHAT_MODELS = [/(?:^|\/)gpt-\d+[\w.-]*[.-]chat(?:[.-]|$)/i]
export const OPENAI_NO_DISABLE_MODELS = [/(?:^|\/)o[1-9](?:[.-]|$)/i]
export const OPENAI_NO_EFFORT_PARAM_MODELS = [/(?:^|\/)o1-(?:preview|mini)(?:[.-]|$)/i]
/** Reasoning is turned off by the effort "none"; the others say "minimal". */
export const OPENAI_NONE_EFFORT_MODELS = [/(?:^|\/)gpt-5\.[1-9]\d*(?:[.-]|$)/i]

export const CLAUDE_EFFORT_MODELS = [/(?:^|\/)claude-opus-4-5(?:[.-]|$)/i]
export const CLAUDE_ADAPTIVE_EFFORT_MODELS = [
  /(?:^|\/)claude-opus-4-(?:7|8)(?:[.-]|$)/i,
  /(?:^|\/)claude-opus-5(?:[.-]|$)/i,
]
/**
 * Open at the end, so dated and later minor ids match too. The lookaheads keep Opus 4.5, 4.7 and
 * 4.8 out, while "claude-opus-4-1" stays in.
 */
export const CLAUDE_BUDGET_MODELS = [
  /(?:^|\/)claude-3-7-sonnet/i,
  /(?:^|\/)claude-sonnet-4/i,
  /(?:^|\/)claude-haiku-4-5/i,
  /(?:^|\/)claude-opus-4(?![.-]?5)(?![.-]?7)(?![.-]?8)/i,
]

export const QWEN_THINKING_MODELS = [/(?:^|\/)qwen3/i]
/**
 * Tied to the end of the id, so that an unlisted suffix doesn't slip in: "grok-4-fast-reasoning"
 * matches, "grok-4-fast-non-reasoning" doesn't.
 */
export const GROK_REASONING_EFFORT_MODELS = [
  /(?:^|\/)grok-4\.3(?:-latest)?$/i,
  /(?:^|\/)grok-4(?:-latest|-0709)?$/i,
  /(?:^|\/)grok-4-fast(?:-reasoning)?(?:-latest)?$/i,
  /(?:^|\/)grok-4-1-fast(?:-reasoning)?(?:-latest)?$/i,
]

/** These accept no temperature and no top-p. */
export const KIMI_FIXED_SAMPLING_MODEL_PATTERN = /(?:^|\/)kimi-k[23]/i
/**
 * Must stay in lower case, since the id is lower-cased before it is compared with this.
 */
export const KIMI_LATEST_OPENROUTER_ALIAS = '~moonshotai/kimi-latest'

/**
 * The patterns must not carry the g or y flag: `test` would then remember its position and give
 * changing answers for the same id.
 */
export function matchesAny(text: string, patterns: readonly RegExp[]): boolean {
  return patterns.some(pattern => pattern.test(text))
}

export function isDeepSeekReasoningModel(modelId: string): boolean {
  return REASONING_MODEL_PATTERN.test(modelId)
}

export function isDeepSeekReasoningEffortModel(modelId: string): boolean {
  return REASONING_EFFORT_MODEL_PATTERN.test(modelId)
}

export function isDeepSeekThinkingModel(model: { modelId?: string } | undefined): boolean {
  return !!model?.modelId && isDeepSeekReasoningModel(model.modelId)
}

/** The scopes in which weak models misuse the tools they are offered. */
export const SCOPED_TOOLS = ['agent', 'web-browsing', 'read-file']

/**
 * Without a scope, or in one that isn't listed, even a weak model counts as fit.
 */
export function isDeepSeekWeakToolUse(modelId: string, scope?: string): boolean {
  if (!scope || !SCOPED_TOOLS.includes(scope)) return false
  return !STRONG_MODEL_PATTERN.test(modelId) && WEAK_MODEL_PATTERN.test(modelId)
}

/** 0 for an id without a GPT version. */
export function getGptMajorVersion(modelId: string): number {
  return Number(GPT_VERSION_PATTERN.exec(modelId)?.[1] ?? 0)
}

/**
 * An id without a GPT version counts as 0 and passes the first check, so the o-series has to be
 * excluded by its own list. "gpt-5" gives true, "gpt-6" and "o3" give false.
 */
export function supportsOpenAIThinkingDisable(modelId: string): boolean {
  return getGptMajorVersion(modelId) <= 5 && !matchesAny(modelId, OPENAI_NO_DISABLE_MODELS)
}

/**
 * The two exclusions outrank the version and the list: "gpt-5-chat" has version 5 and "o1-mini" is
 * of the o-series, yet both give false.
 */
export function isGptEffortModel(modelId: string): boolean {
  return (
    (getGptMajorVersion(modelId) >= 5 || matchesAny(modelId, GPT_EFFORT_MODELS)) &&
    !matchesAny(modelId, GPT_NON_REASONING_CHAT_MODELS) &&
    !matchesAny(modelId, OPENAI_NO_EFFORT_PARAM_MODELS)
  )
}

export function isClaudeAdaptiveThinkingModel(modelId: string): boolean {
  return matchesAny(modelId, CLAUDE_ADAPTIVE_EFFORT_MODELS)
}

/**
 * Decides which of two exclusive controls a Claude request carries: the effort, or the thinking
 * record with its budget.
 */
export function usesClaudeEffortControl(modelId: string): boolean {
  return matchesAny(modelId, CLAUDE_EFFORT_MODELS) || isClaudeAdaptiveThinkingModel(modelId)
}

export function isKimiModel(modelId: string | undefined): boolean {
  return /(?:^|\/)kimi-/i.test(modelId ?? '')
}

/** Local servers take the sampling values even for these models. */
export function isKimiFixedSamplingModel(modelId: string, providerId?: string): boolean {
  // Has to come before the pattern, which would say true for "kimi-k3" on any provider.
  if (providerId === 'lm-studio' || providerId === 'ollama') return false
  return KIMI_FIXED_SAMPLING_MODEL_PATTERN.test(modelId) || modelId.toLowerCase() === KIMI_LATEST_OPENROUTER_ALIAS
}

// Gemini

export type GoogleThinkingLevel = 'minimal' | 'low' | 'medium' | 'high'

/** The first match holds; the highest level stands last. */
const GOOGLE_THINKING_LEVELS_BY_MODEL: readonly [RegExp, readonly GoogleThinkingLevel[]][] = [
  [/^gemini-3\.?[\d]*-pro(?!-image)/i, ['low', 'medium', 'high']],
  [/^gemini-3\.?[\d]*-flash-lite/i, ['minimal', 'low', 'medium', 'high']],
  [/^gemini-3\.?[\d]*-flash(?!-(lite|image))/i, ['minimal', 'low', 'medium', 'high']],
]
const GOOGLE_NO_DISABLE_MODELS = /(?:^|\/)gemini-2\.5[\w.-]*-pro/i

/**
 * Works on the part after the last slash, so "google/gemini-2.5-flash" gives "budget". Ids of
 * neither generation give "none".
 */
export function getGoogleThinkingMode(modelId: string): 'none' | 'budget' | 'level' {
  const name = lastSegment(modelId).toLowerCase()
  // Must precede the check for Gemini 3: "gemini-3-pro-image-preview" would otherwise be taken for
  // a model with levels.
  if (name.includes('-image')) return 'none'
  if (name.startsWith('gemini-3')) return 'level'
  return name.startsWith('gemini-2.5') ? 'budget' : 'none'
}

export function canDisableGoogleThinking(modelId: string): boolean {
  return !GOOGLE_NO_DISABLE_MODELS.test(lastSegment(modelId))
}

/**
 * An empty list has two meanings: the model isn't steered by levels, or it is but no row knows it,
 * as with "gemini-3-ultra".
 */
export function getSupportedGoogleThinkingLevels(modelId: string): readonly GoogleThinkingLevel[] {
  if (getGoogleThinkingMode(modelId) !== 'level') return []
  const name = lastSegment(modelId)
  return GOOGLE_THINKING_LEVELS_BY_MODEL.find(([pattern]) => pattern.test(name))?.[1] ?? []
}

/**
 * Relies on the order of the rows above, whose last level is the highest; undefined for an empty
 * list.
 */
export function getDefaultGoogleThinkingLevel(modelId: string): GoogleThinkingLevel | undefined {
  return getSupportedGoogleThinkingLevels(modelId).at(-1)
}

/**
 * Without a slash `lastIndexOf` gives -1, so the slice starts at 0 and the id comes back whole.
 */
function lastSegment(modelId: string): string {
  return modelId.slice(modelId.lastIndexOf('/') + 1)
}
