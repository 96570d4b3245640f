import { createOpenAICompatible, type OpenAICompatibleProvider } from '@ai-sdk/openai-compatible'
import type { LanguageModelV3 } from '@ai-sdk/provider'
import type { ProviderOptions } from '../../settings/session-settings'
import type { CallSettings, ChatCallOptions } from '../call/model-call'
import { isDeepSeekReasoningModel } from '../reasoning/model-families'
import { normalizeDeepSeekReasoningEffort, pickOpenAICompatibleReasoningOptions } from '../reasoning/provider-options'
import { normalizeOpenAIApiHostAndPath } from '../wire/api-hosts'
import { createOpenAIChatCompletionSseFetch } from '../wire/chat-completions-stream'
import { getOpenAICompatibleProviderOptionsKey } from '../wire/provider-options-key'
import { withThinkExtraction } from '../wire/think-extraction'
import { OpenAIFormatModel } from './openai-format-model'
import { getHostHeaders } from './provider-headers'

/** Chat completions. */
export class CustomOpenAI extends OpenAIFormatModel {
  override readonly name = 'Custom OpenAI'
  protected readonly endpoint = normalizeOpenAIApiHostAndPath(this.options)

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
    const provider = this.getProvider(options, createOpenAIChatCompletionSseFetch(this.chatFetch))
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
      providerOptions: reasoning && {
        openaiCompatible: reasoning,
        [getOpenAICompatibleProviderOptionsKey(this.name)]: reasoning,
      },
    }
  }
}

function pickDeepSeekOptions(modelId: string, options: ProviderOptions | undefined) {
  const type = options?.deepseek?.thinking?.type
  const reasoningEffort = normalizeDeepSeekReasoningEffort(modelId, options?.deepseek?.reasoningEffort)
  if (!type && !reasoningEffort) return undefined
  return { ...(type && { thinking: { type } }), ...(reasoningEffort && { reasoningEffort }) }
}
