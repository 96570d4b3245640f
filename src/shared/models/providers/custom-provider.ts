import { ORVENNA_PROVIDER_ID } from '../../providers/orvenna'
import { ModelProviderType } from '../../providers/provider-records'
import { isLocalHost } from '../../requests/local-host'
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
    useProxy: providerSetting.useProxy || isOnUsersMachine(context),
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

/** Local servers such as Ollama refuse what a page asks. The program's own service is only there when it is tried out. */
function isOnUsersMachine({ formattedApiHost, settings }: ModelCreationContext): boolean {
  return settings.provider !== ORVENNA_PROVIDER_ID && isLocalHost(formattedApiHost)
}
