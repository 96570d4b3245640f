import { createOpenAI, type OpenAIProvider } from '@ai-sdk/openai'
import type { ImageModelV4, LanguageModelV4 } from '@ai-sdk/provider'
import type { CallSettings, ChatCallOptions, ModelOptions } from '../call/model-call'
import { createFetchWithProxy } from '../fetch-with-proxy'
import { normalizeOpenAIReasoningOptions } from '../reasoning/provider-options'
import {
  getAzureModelHost,
  isStandardAzureOpenAIEndpoint,
  normalizeAzureApiVersion,
  normalizeAzureEndpoint,
} from '../wire/api-hosts'
import { createOpenAIChatCompletionSseFetch } from '../wire/chat-completions-stream'
import { withThinkExtraction } from '../wire/think-extraction'
import { AbstractAISDKModel } from './abstract-ai-sdk-model'

interface AzureOpenAIOptions extends ModelOptions {
  /** An address, or the name of a resource. */
  azureEndpoint: string
  azureApikey: string
  /** "v1", or the date of an older API, which has an address for each model. */
  azureApiVersion: string
  useProxy?: boolean
}

/** OpenAI's models in the user's own corner of Azure, under the names that the user gave them there. */
export class AzureOpenAI extends AbstractAISDKModel<AzureOpenAIOptions> {
  override readonly name = 'Azure OpenAI'

  static override isSupportTextEmbedding(): boolean {
    return true
  }

  protected getProvider(): OpenAIProvider {
    const { azureEndpoint, azureApikey: apiKey, azureApiVersion } = this.options
    const { endpoint } = normalizeAzureEndpoint(azureEndpoint)
    const version = normalizeAzureApiVersion(azureApiVersion)
    return createOpenAI({
      apiKey,
      baseURL: getAzureModelHost(endpoint, version, this.modelId),
      headers: { 'api-key': apiKey },
      // Gateways in front of the service choose by the version; the service itself needs none for its newest API.
      fetch: this.createFetch(version === 'v1' && isStandardAzureOpenAIEndpoint(endpoint) ? undefined : version),
    })
  }

  protected getChatModel(): LanguageModelV4 {
    return withThinkExtraction(this.getProvider().chat(this.modelId))
  }

  protected override getImageModel(): ImageModelV4 {
    return this.getProvider().imageModel(this.modelId)
  }

  protected override getCallSettings({ providerOptions }: ChatCallOptions): CallSettings {
    const { temperature, topP, maxOutputTokens } = this.options
    const reasoning = normalizeOpenAIReasoningOptions(this.modelId, providerOptions?.openai)
    return { temperature, topP, maxOutputTokens, providerOptions: reasoning && { openai: reasoning } }
  }

  protected getSecrets() {
    return [this.options.azureApikey]
  }

  private createFetch(version: string | undefined): typeof globalThis.fetch {
    const send = createFetchWithProxy(this.options.useProxy, this.dependencies)
    return createOpenAIChatCompletionSseFetch((input, init) => {
      const url = new URL(input instanceof Request ? input.url : input)
      if (version) url.searchParams.set('api-version', version)
      const headers = new Headers(init?.headers)
      headers.delete('authorization') // Azure takes it for a sign-in, and the key has a header of its own.
      return send(url, { ...init, headers })
    })
  }
}
