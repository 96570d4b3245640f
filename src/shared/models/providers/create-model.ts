import type { BuiltInProviderId } from '../../providers/built-in'
import { Claude } from './claude'
import { Gemini } from './gemini'
import { type ModelCreationContext, type ModelObject, readSessionOptions } from './model-object'

/** Only builds the object: nothing is sent, and missing settings show when the first request fails. */
type CreateModel = (context: ModelCreationContext) => ModelObject

/** How each built-in provider is asked; `shared/providers/built-in` says what it is. */
export const MODEL_CREATORS: Readonly<Record<string, CreateModel>> = {
  gemini: context => {
    const { effectiveApiKey: geminiAPIKey, formattedApiHost: geminiAPIHost, dependencies } = context
    return new Gemini({ ...readSessionOptions(context), geminiAPIKey, geminiAPIHost }, dependencies)
  },
  claude: context => {
    const { effectiveApiKey: claudeApiKey, formattedApiHost: claudeApiHost, settings, dependencies } = context
    const promptCacheTTL = settings.claudePromptCacheTTL
    return new Claude({ ...readSessionOptions(context), claudeApiKey, claudeApiHost, promptCacheTTL }, dependencies)
  },
} satisfies Record<BuiltInProviderId, CreateModel>
