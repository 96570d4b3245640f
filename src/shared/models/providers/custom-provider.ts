import { ModelProviderType } from '../../providers/provider-records'
import type { ModelDependencies } from '../call/model-dependencies'
import { CustomClaude } from './custom-claude'
import { CustomGemini } from './custom-gemini'
import { CustomOpenAI } from './custom-openai'
import { CustomOpenAIResponses } from './custom-openai-responses'
import type { ModelCreationContext, ModelObject } from './definition'

type CustomProviderContext = Omit<ModelCreationContext, 'globalSettings' | 'config' | 'dependencies'>

/** The type says which format the user's service speaks; most speak OpenAI's chat completions. */
export function createCustomProviderModel(
  { settings, providerSetting, formattedApiHost, formattedApiPath, model, effectiveApiKey }: CustomProviderContext,
  type: ModelProviderType,
  dependencies: ModelDependencies,
): ModelObject {
  const options = {
    apiKey: effectiveApiKey,
    apiHost: formattedApiHost,
    apiPath: formattedApiPath,
    model,
    temperature: settings.temperature,
    topP: settings.topP,
    maxOutputTokens: settings.maxTokens,
    stream: settings.stream,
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
