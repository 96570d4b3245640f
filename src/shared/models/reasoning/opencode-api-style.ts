// One gateway serves models of many makers, each in its maker's format. The beginning of the id tells which.
import type { ModelApiStyle } from '../../providers/provider-records'

/** The first rule that fits decides; all other models speak chat completions. */
type RoutingRules = [style: ModelApiStyle, prefixes: string[]][]

const GO_RULES: RoutingRules = [
  ['anthropic', ['minimax-', 'qwen3.']],
  ['openai-responses', ['grok-', 'gpt-', 'muse-spark']],
]

const ZEN_RULES: RoutingRules = [
  ['google', ['gemini-']],
  ['anthropic', ['claude-', 'qwen3.']],
  ['openai-responses', ['gpt-', 'grok-', 'muse-spark']],
]

export function getOpenCodeGoApiStyle(modelId: string): ModelApiStyle {
  return resolveOpenCodeApiStyle(modelId, GO_RULES)
}

export function getOpenCodeZenApiStyle(modelId: string): ModelApiStyle {
  return resolveOpenCodeApiStyle(modelId, ZEN_RULES)
}

function resolveOpenCodeApiStyle(modelId: string, rules: RoutingRules): ModelApiStyle {
  const id = modelId.trim().toLowerCase()
  return rules.find(([, prefixes]) => prefixes.some(prefix => id.startsWith(prefix)))?.[0] ?? 'openai'
}
