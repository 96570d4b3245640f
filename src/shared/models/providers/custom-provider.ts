import { ModelProviderType } from '../../providers/provider-records'
import { CustomClaude } from './custom-claude'
import { CustomGemini } from './custom-gemini'
import { CustomOpenAI } from './custom-openai'
import { CustomOpenAIResponses } from './custom-openai-responses'
import { type ModelCreationContext, type ModelObject, readSessionOptions } from './model-object'

/** The type says which format the user's service speaks; most speak OpenAI's chat completions. */
export function createCustomProviderModel(context: ModelCreationContext, type: ModelProviderType): ModelObject {
  const { providerSetting, formattedApiHost, formattedApiPath, effectiveApiKey, dependencies } = context
  const options = {
    ...readSessionOptions(context),
    apiKey: effectiveApiKey,
    apiHost: formattedApiHost,
    apiPath: formattedApiPath,
    useProxy: providerSetting.useProxy,
  }
  switch (type) {
    case ModelProviderType.Claude:
      return new CustomClaude(options, dependencies)
    case ModelProviderType.Gemini:
      return new CustomGemini(options, dependencies)
    case ModelProviderType.OpenAIResponses:
      return new CustomOpenAIResponses(options, dependencies)
    default:
      return new CustomOpenAI(options, dependencies)
  }
}
