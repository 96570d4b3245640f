/*
 * Serves chats and pictures from one provider built on OpenAI's SDK. The endpoint is worked out
 * once, when the object is made, and a provider is then built anew for a call from that endpoint,
 * the key and the request headers. Sampling and reasoning settings join the call separately,
 * through `getCallSettings`.
 */
import { createOpenAI, type OpenAIProvider } from '@ai-sdk/openai'
import type { ImageModelV4, LanguageModelV4 } from '@ai-sdk/provider'
import type { CallSettings, ChatCallOptions } from '../call/model-call'
import { normalizeOpenAIReasoningOptions } from '../reasoning/provider-options'
import { normalizeOpenAIApiHostAndPath } from '../wire/api-hosts'
import { createOpenAIChatCompletionSseFetch } from '../wire/chat-completions-stream'
import { withThinkExtraction } from '../wire/think-extraction'
import { OpenAIFormatModel } from './openai-format-model'

/** OpenAI's own chat completions, whose newer models want other fields than the many services that speak alike. */
export class OpenAI extends OpenAIFormatModel {
  override readonly name = this.options.name ?? 'OpenAI'
  protected readonly endpoint = normalizeOpenAIApiHostAndPath(this.options)

  protected getProvider(options: ChatCallOptions): OpenAIProvider {
    return createOpenAI({
      apiKey: this.options.apiKey,
      baseURL: this.endpoint.apiHost,
      headers: this.getRequestHeaders(options),
      fetch: createOpenAIChatCompletionSseFetch(this.fetch),
    })
  }

  protected getChatModel(options: ChatCallOptions): LanguageModelV4 {
    return withThinkExtraction(this.getProvider(options).chat(this.modelId))
  }

  /**
   * Pictures belong to no chat, hence the empty options. An empty model id falls back to
   * `gpt-image-1`.
   */
  protected override getImageModel(): ImageModelV4 {
    return this.getProvider({}).imageModel(this.modelId || 'gpt-image-1')
  }

  protected override getCallSettings({ providerOptions }: ChatCallOptions): CallSettings {
    const { temperature, topP, maxOutputTokens } = this.options
    // The model id decides which reasoning fields remain. When none do, `providerOptions` stays
    // undefined.
    const reasoning = normalizeOpenAIReasoningOptions(this.modelId, providerOptions?.openai)
    return { temperature, topP, maxOutputTokens, providerOptions: reasoning && { openai: reasoning } }
  }
}
