import { createOpenAI, type OpenAIProvider } from '@ai-sdk/openai'
import type { LanguageModelV3 } from '@ai-sdk/provider'
import type { ProviderModelInfo } from '../../providers/provider-records'
import { AbstractAISDKModel } from '../classes/abstract-ai-sdk-model'
import type { CallSettings, ChatCallOptions } from '../classes/model-call'
import { createFetchWithProxy } from '../fetch-with-proxy'
import { normalizeOpenAIReasoningOptions } from '../reasoning/provider-options'
import { normalizeOpenAIResponsesHostAndPath } from '../wire/api-hosts'
import { fetchRemoteModels } from '../wire/remote-models'
import { withThinkExtraction } from '../wire/think-extraction'
import type { CustomOpenAIOptions } from './custom-openai'
import { getHostHeaders } from './provider-headers'

/** A service that the user named and that speaks OpenAI's responses. */
export class CustomOpenAIResponses extends AbstractAISDKModel<CustomOpenAIOptions> {
  override readonly name = 'Custom OpenAI Responses'
  private readonly endpoint = normalizeOpenAIResponsesHostAndPath(this.options)

  static override isSupportTextEmbedding(): boolean {
    return true
  }

  protected getProvider(_options: ChatCallOptions, fetch = this.fetch): OpenAIProvider {
    const { apiHost } = this.endpoint
    return createOpenAI({ apiKey: this.options.apiKey, baseURL: apiHost, headers: getHostHeaders(apiHost), fetch })
  }

  protected getChatModel(options: ChatCallOptions): LanguageModelV3 {
    const { apiHost, apiPath } = this.endpoint
    const provider = this.getProvider(options, (_url, init) => this.fetch(`${apiHost}${apiPath}`, init))
    return withThinkExtraction(provider.responses(this.modelId))
  }

  protected override getCallSettings({ providerOptions }: ChatCallOptions): CallSettings {
    const { temperature, topP, maxOutputTokens } = this.options
    const reasoning = normalizeOpenAIReasoningOptions(this.modelId, providerOptions?.openai)
    return { temperature, topP, maxOutputTokens, providerOptions: { openai: { ...reasoning, store: false } } }
  }

  protected getSecrets() {
    return [this.options.apiKey]
  }

  listModels(): Promise<ProviderModelInfo[]> {
    const { apiKey, useProxy } = this.options
    const { apiHost } = this.endpoint
    return this.explainErrors(() => fetchRemoteModels({ apiHost, apiKey, useProxy }, this.dependencies))
  }

  private get fetch() {
    return createFetchWithProxy(this.options.useProxy, this.dependencies)
  }
}
