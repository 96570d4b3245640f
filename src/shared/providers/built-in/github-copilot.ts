/*
 * Describes GitHub Copilot, whose starting models are listed with capabilities alone and then
 * passed through a shared metadata function before they become defaults.
 */
import { addresses } from '../../addresses'
import { applyGitHubCopilotModelMetadata } from '../api-styles'
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * The ids are spelled as this provider spells them: `claude-haiku-4.5` has a dot here, where the
 * Claude provider writes `claude-haiku-4-5`.
 */
const models = [
  chatModel('gpt-5.6-sol', ['vision', 'tool_use', 'reasoning']),
  chatModel('gpt-5.6-terra', ['vision', 'tool_use', 'reasoning']),
  chatModel('gpt-5.6-luna', ['vision', 'tool_use', 'reasoning']),
  chatModel('gpt-5.3-codex', ['vision', 'tool_use', 'reasoning']),
  chatModel('claude-sonnet-5', ['vision', 'tool_use', 'reasoning']),
  chatModel('claude-haiku-4.5', ['vision', 'tool_use', 'reasoning']),
  chatModel('gemini-3.6-flash', ['vision', 'tool_use', 'reasoning']),
  chatModel('gemini-3.7-flash', ['vision', 'tool_use', 'reasoning']),
  chatModel('kimi-k2.7-code', ['vision', 'tool_use', 'reasoning']),
]

/**
 * `map` also hands the function the index and the whole array, so a second parameter added to it
 * would receive 0, 1, 2 and so on.
 */
export const githubCopilot = {
  id: 'github-copilot',
  name: 'GitHub Copilot',
  type: 'openai',
  urls: { website: 'https://github.com/features/copilot' },
  defaultSettings: { apiHost: addresses.copilotApiOrigin, models: models.map(applyGitHubCopilotModelMetadata) },
} satisfies BuiltInProvider
