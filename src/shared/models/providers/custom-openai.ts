import { createOpenAICompatible, type OpenAICompatibleProvider } from '@ai-sdk/openai-compatible'
import type { LanguageModelV3 } from '@ai-sdk/provider'
import type { ProviderModelInfo } from '../../providers/provider-records'
import type { ProviderOptions } from '../../settings/session-settings'
import { AbstractAISDKModel } from '../classes/abstract-ai-sdk-model'
import type { CallSettings, ChatCallOptions, ModelOptions } from '../classes/model-call'
import { createFetchWithProxy } from '../fetch-with-proxy'
import { isDeepSeekReasoningModel } from '../reasoning/model-families'
import { normalizeDeepSeekReasoningEffort, pickOpenAICompatibleReasoningOptions } from '../reasoning/provider-options'
import { normalizeOpenAIApiHostAndPath } from '../wire/api-hosts'
import { createOpenAIChatCompletionSseFetch } from '../wire/chat-completions-stream'
import { fetchRemoteModels } from '../wire/remote-models'
import { withThinkExtraction } from '../wire/think-extraction'
import { getHostHeaders } from './provider-headers'

export interface CustomOpenAIOptions extends ModelOptions {
  apiKey: string
  apiHost: string
  apiPath: string
  useProxy?: boolean
}

/** A service that the user named and that speaks OpenAI's chat completions. */
export class CustomOpenAI extends AbstractAISDKModel<CustomOpenAIOptions> {
  override readonly name = 'Custom OpenAI'
  private readonly endpoint = normalizeOpenAIApiHostAndPath(this.options)

  static override isSupportTextEmbedding(): boolean {
    return true
  }

  /** Embeddings have a path of the SDK's own, so they go out without the function that sets the chat's address. */
  protected getProvider(_options: ChatCallOptions, fetch = this.fetch): OpenAICompatibleProvider {
    const { apiHost } = this.endpoint
    return createOpenAICompatible({
      name: this.name,
      apiKey: this.options.apiKey,
      baseURL: apiHost,
      headers: getHostHeaders(apiHost),
      includeUsage: true,
      fetch,
    })
  }

  protected getChatModel(options: ChatCallOptions): LanguageModelV3 {
    const { apiHost, apiPath } = this.endpoint
    const send: typeof globalThis.fetch = (_url, init) => this.fetch(`${apiHost}${apiPath}`, init)
    const provider = this.getProvider(options, createOpenAIChatCompletionSseFetch(send))
    return withThinkExtraction(provider.languageModel(this.modelId))
  }

  protected override getCallSettings({ providerOptions }: ChatCallOptions): CallSettings {
    const { temperature, topP, maxOutputTokens } = this.options
    const reasoning = isDeepSeekReasoningModel(this.modelId)
      ? pickDeepSeekOptions(this.modelId, providerOptions)
      : pickOpenAICompatibleReasoningOptions(this.modelId, providerOptions)
    return {
      temperature,
      topP,
      maxOutputTokens,
      // The SDK passes fields that it doesn't know on under the provider's own name only.
      providerOptions: reasoning && { openaiCompatible: reasoning, [this.name]: reasoning },
    }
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

function pickDeepSeekOptions(modelId: string, options: ProviderOptions | undefined) {
  const type = options?.deepseek?.thinking?.type
  const reasoningEffort = normalizeDeepSeekReasoningEffort(modelId, options?.deepseek?.reasoningEffort)
  if (!type && !reasoningEffort) return undefined
  return { ...(type && { thinking: { type } }), ...(reasoningEffort && { reasoningEffort }) }
}
