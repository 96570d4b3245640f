/*
 * Describes the Perplexity API, whose starting models are all curated.
 */
import { chatModel } from '../model-entries'
import type { BuiltInProvider } from '../provider-definition'

/**
 * These models are marked for searching the web and not for tool use. Only `sonar` states a
 * context window; the others leave both limits open.
 */
const models = [
  chatModel('sonar', ['web_search'], 128_000),
  chatModel('sonar-pro', ['web_search']),
  chatModel('sonar-reasoning-pro', ['reasoning', 'web_search']),
  chatModel('sonar-deep-research', ['reasoning', 'web_search']),
]

export const perplexity = {
  id: 'perplexity',
  name: 'Perplexity',
  type: 'openai',
  label: 'Perplexity API',
  modelsDevProviderId: 'perplexity',
  curatedModelIds: models.map(({ modelId }) => modelId),
  urls: { website: 'https://www.perplexity.ai' },
  defaultSettings: { models },
} satisfies BuiltInProvider
