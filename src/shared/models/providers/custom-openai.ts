/*
 * Speaks OpenAI's chat completions at a configurable host. `getChatModel` wraps `chatFetch` for
 * the event stream, hands it to a fresh provider and then wraps the resulting model to extract
 * thinking. `getCallSettings` adds the reasoning options, which subclasses can replace through
 * `getReasoningOptions`.
 */
import { createOpenAICompatible, type OpenAICompatibleProvider } from '@ai-sdk/openai-compatible'
import type { LanguageModelV4, SharedV4ProviderOptions } from '@ai-sdk/provider'
import type { ProviderOptions } from '../../settings/session-settings'
import type { CallSettings, ChatCallOptions } from '../call/model-call'
import { isDeepSeekReasoningModel } from '../reasoning/model-families'
import { pickDeepSeekReasoningOptions, pickOpenAICompatibleReasoningOptions } from '../reasoning/provider-options'
import { normalizeOpenAIApiHostAndPath } from '../wire/api-hosts'
import { createOpenAIChatCompletionSseFetch } from '../wire/chat-completions-stream'
import { getOpenAICompatibleProviderOptionsKey } from '../wire/provider-options-key'
import { withThinkExtraction } from '../wire/think-extraction'
import { OpenAIFormatModel } from './openai-format-model'

/** Chat completions. */
export class CustomOpenAI extends OpenAIFormatModel {
  override readonly name = this.options.name ?? 'Custom OpenAI'
  /**
   * A field of its own, read at each call, so that a subclass can turn off the request for token
   * counts in streams.
   */
  protected readonly includeUsage: boolean = true
  protected readonly endpoint = normalizeOpenAIApiHostAndPath(this.options)

  /**
   * Other callers get the plain `fetch`; chat passes its own, which handles the stream.
   */
  protected getProvider(options: ChatCallOptions, fetch = this.fetch): OpenAICompatibleProvider {
    return createOpenAICompatible({
      name: this.name,
      apiKey: this.options.apiKey,
      baseURL: this.endpoint.apiHost,
      headers: this.getRequestHeaders(options),
      includeUsage: this.includeUsage,
      fetch,
    })
  }

  protected getChatModel(options: ChatCallOptions): LanguageModelV4 {
    const provider = this.getProvider(options, createOpenAIChatCompletionSseFetch(this.chatFetch))
    return withThinkExtraction(provider.languageModel(this.modelId))
  }

  protected override getCallSettings({ providerOptions }: ChatCallOptions): CallSettings {
    const { temperature, topP, maxOutputTokens } = this.options
    // Undefined when there is nothing to say about reasoning, and then `providerOptions` is left
    // undefined too.
    const reasoning = this.getReasoningOptions(providerOptions)
    return {
      temperature,
      topP,
      maxOutputTokens,
      // The SDK passes fields that it doesn't know on under the provider's own name only.
      providerOptions: reasoning && {
        openaiCompatible: reasoning,
        [getOpenAICompatibleProviderOptionsKey(this.name)]: reasoning,
      },
    }
  }

  /**
   * DeepSeek's models are recognised by their id, whoever serves them, and their options are
   * picked by separate rules.
   */
  protected getReasoningOptions(options: ProviderOptions | undefined): SharedV4ProviderOptions[string] | undefined {
    return isDeepSeekReasoningModel(this.modelId)
      ? pickDeepSeekReasoningOptions(this.modelId, options)
      : pickOpenAICompatibleReasoningOptions(this.modelId, options)
  }
}
