// Services that serve models of many makers, each in one of several formats. Only the id of a model tells in which.
import type { ModelApiStyle, ProviderModelInfo } from './provider-records'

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

type Model = Pick<ProviderModelInfo, 'modelId' | 'apiStyle'>

/** Models named after a code assistant, and GPT from 5.5 on. */
export function githubCopilotUsesResponsesApi(modelId: string): boolean {
  const id = modelId.trim().toLowerCase()
  if (id.includes('codex')) return true
  const version = /^gpt-(\d+)(?:\.(\d+))?/.exec(id)
  if (!version) return false
  const major = Number(version[1])
  return major > 5 || (major === 5 && Number(version[2] ?? 0) >= 5)
}

export function getGitHubCopilotApiStyle(modelId: string): ModelApiStyle {
  return githubCopilotUsesResponsesApi(modelId) ? 'openai-responses' : 'openai'
}

export function applyGitHubCopilotModelMetadata<T extends Model>(model: T): T {
  return { ...model, apiStyle: getGitHubCopilotApiStyle(model.modelId) }
}

export function stampGitHubCopilotCatalog<T extends Model>(models: readonly T[]): T[] {
  return models.map(applyGitHubCopilotModelMetadata)
}
