/*
 * Speaks OpenAI's Responses format at a configurable host. The endpoint is worked out once, when
 * the object is built, while a provider is made anew for each call, because its headers depend on
 * the call's options. Chat goes through `chatFetch`, and its model is wrapped to extract thinking
 * from the text.
 */
import { createOpenAI, type OpenAIProvider } from '@ai-sdk/openai'
import type { LanguageModelV4 } from '@ai-sdk/provider'
import type { CallSettings, ChatCallOptions } from '../call/model-call'
import { normalizeOpenAIReasoningOptions } from '../reasoning/provider-options'
import { type ApiEndpoint, normalizeOpenAIResponsesHostAndPath } from '../wire/api-hosts'
import { withThinkExtraction } from '../wire/think-extraction'
import { OpenAIFormatModel } from './openai-format-model'

/** Responses. */
export class CustomOpenAIResponses extends OpenAIFormatModel {
  override readonly name: string = this.options.name ?? 'Custom OpenAI Responses'
  protected readonly endpoint: ApiEndpoint = normalizeOpenAIResponsesHostAndPath(this.options)

  protected getProvider(options: ChatCallOptions, fetch = this.fetch): OpenAIProvider {
    const headers = this.getRequestHeaders(options)
    return createOpenAI({ apiKey: this.options.apiKey, baseURL: this.endpoint.apiHost, headers, fetch })
  }

  protected getChatModel(options: ChatCallOptions): LanguageModelV4 {
    return withThinkExtraction(this.getProvider(options, this.chatFetch).responses(this.modelId))
  }

  protected override getCallSettings({ providerOptions }: ChatCallOptions): CallSettings {
    const { temperature, topP, maxOutputTokens } = this.options
    const reasoning = normalizeOpenAIReasoningOptions(this.modelId, providerOptions?.openai)
    // Only the `openai` part of the caller's options is read. `store: false` comes after the
    // spread, so it holds whatever the reasoning options contain.
    return { temperature, topP, maxOutputTokens, providerOptions: { openai: { ...reasoning, store: false } } }
  }
}
