/*
 * Describes the Claude API and its starting models. A local helper builds the entries, because
 * these models share their capabilities and differ in id and limits; the same list then feeds both
 * the defaults and the curated ids.
 */
import { addresses } from '../../addresses'
import type { BuiltInProvider } from '../provider-definition'
import type { ProviderModelInfo } from '../provider-records'

const models = [
  chatModel('claude-fable-5', 1_000_000, 128_000),
  chatModel('claude-opus-5', 1_000_000, 128_000),
  chatModel('claude-sonnet-5', 1_000_000, 128_000),
  chatModel('claude-opus-4-8', 1_000_000, 128_000),
  chatModel('claude-opus-4-7', 1_000_000, 128_000),
  chatModel('claude-opus-4-6', 1_000_000, 128_000),
  chatModel('claude-sonnet-4-6', 1_000_000, 64_000),
  chatModel('claude-sonnet-4-5', 200_000, 64_000),
  chatModel('claude-haiku-4-5', 200_000, 64_000),
]

export const claude = {
  id: 'claude',
  name: 'Claude',
  type: 'claude',
  label: 'Claude API',
  modelsDevProviderId: 'anthropic',
  curatedModelIds: models.map(({ modelId }) => modelId),
  urls: { website: 'https://www.anthropic.com' },
  defaultSettings: { apiHost: `${addresses.anthropicApiOrigin}/v1`, models },
} satisfies BuiltInProvider

/**
 * As a function declaration this is hoisted, so the list above can call it while the module loads.
 * Turned into a `const` arrow function down here, it would throw at that point.
 */
function chatModel(modelId: string, contextWindow: number, maxOutput: number): ProviderModelInfo {
  return { modelId, capabilities: ['vision', 'tool_use', 'reasoning'], contextWindow, maxOutput }
}
