/*
 * Speaks Anthropic's message format for subclasses that tell, through `getAccess`, where the
 * service is and which key it takes. Both ways of chatting mark the messages for caching and then
 * leave the work to the base class. Chat goes through the SDK's provider, while the model list is
 * fetched directly and has to bring its own headers.
 */
import { type AnthropicProvider, createAnthropic } from '@ai-sdk/anthropic'
import type { LanguageModelV4 } from '@ai-sdk/provider'
import type { ModelMessage } from 'ai'
import { z } from 'zod'
import type { ProviderModelInfo } from '../../providers/provider-records'
import type { CallSettings, ChatCallOptions, ChatResult, ChatStreamPart, ModelOptions } from '../call/model-call'
import { createFetchWithProxy } from '../fetch-with-proxy'
import { normalizeClaudeReasoningOptions } from '../reasoning/provider-options'
import { addAnthropicCacheControl } from '../wire/anthropic-cache'
import { normalizeClaudeHost } from '../wire/api-hosts'
import { fetchModelList } from '../wire/model-list'
import { AbstractAISDKModel } from './abstract-ai-sdk-model'

export interface ServiceAccess {
  apiHost: string
  apiKey: string
  useProxy?: boolean
}

/** Anthropic's messages, whoever serves them. */
export abstract class AnthropicFormatModel<Options extends ModelOptions> extends AbstractAISDKModel<Options> {
  protected abstract getAccess(): ServiceAccess

  /**
   * Answers without building a provider, unlike the base method.
   */
  override getTextEmbeddingModel(): undefined {
    return undefined
  }

  /** How long the service keeps the conversation that it cached; its own default without a value. */
  protected getCacheLifetime(): '5m' | '1h' | undefined {
    return undefined
  }

  /**
   * Called without options for the model list, so an override must cope with undefined.
   */
  protected getRequestHeaders(_options?: ChatCallOptions): Record<string, string> {
    return { 'anthropic-dangerous-direct-browser-access': 'true' }
  }

  /**
   * A sign-in's own fetch comes first; the proxy setting then has no say here.
   */
  protected getFetch(): typeof globalThis.fetch {
    return this.options.signIn?.fetch ?? createFetchWithProxy(this.getAccess().useProxy, this.dependencies)
  }

  protected getProvider(options: ChatCallOptions): AnthropicProvider {
    const { apiHost, apiKey } = this.getAccess()
    const headers = this.getRequestHeaders(options)
    return createAnthropic({ apiKey, baseURL: normalizeClaudeHost(apiHost).apiHost, headers, fetch: this.getFetch() })
  }

  protected getChatModel(options: ChatCallOptions): LanguageModelV4 {
    return this.getProvider(options).languageModel(this.modelId)
  }

  protected override getCallSettings({ providerOptions }: ChatCallOptions): CallSettings {
    const { maxOutputTokens } = this.options
    // A model without reasoning gets no provider options. One with reasoning gets at least an
    // empty object, even if nothing was chosen.
    const reasoning = this.isSupportReasoning()
      ? (normalizeClaudeReasoningOptions(this.modelId, providerOptions?.claude) ?? {})
      : undefined
    return {
      ...pickSampling(this.options),
      maxOutputTokens: maxOutputTokens ?? this.getOutputLimit(reasoning?.thinking?.budgetTokens),
      providerOptions: reasoning && { anthropic: reasoning },
    }
  }

  /** For models that the SDK doesn't know it would cut the reply at 4096 tokens. It adds the budget by itself. */
  private getOutputLimit(thinkingBudget = 0): number | undefined {
    const { maxOutput } = this.options.model
    // With a limit of 64,000 and a budget of 10,000 this gives 54,000, which the SDK raises to
    // 64,000 again. An unknown limit, or a budget that reaches it, gives undefined.
    return maxOutput && maxOutput > thinkingBudget ? maxOutput - thinkingBudget : undefined
  }

  override chat(messages: ModelMessage[], options: ChatCallOptions): Promise<ChatResult> {
    return super.chat(addAnthropicCacheControl(messages, this.getCacheLifetime()), options)
  }

  override chatStream(messages: ModelMessage[], options: ChatCallOptions): AsyncGenerator<ChatStreamPart, void> {
    return super.chatStream(addAnthropicCacheControl(messages, this.getCacheLifetime()), options)
  }

  protected getSecrets() {
    return [this.getAccess().apiKey]
  }

  async listModels(): Promise<ProviderModelInfo[]> {
    const { apiHost, apiKey, useProxy } = this.getAccess()
    const url = `${normalizeClaudeHost(apiHost).apiHost}/models?limit=990`
    // Later entries win: `getRequestHeaders` may replace the version but not the key.
    const headers = { 'anthropic-version': '2023-06-01', ...this.getRequestHeaders(), 'x-api-key': apiKey }
    const request = { url, headers, useProxy, customFetch: this.options.signIn?.fetch }
    const list = await this.explainErrors(() => fetchModelList(this.dependencies, 'data', request))
    // Entries of another shape are skipped, so one odd entry doesn't cost the whole list.
    return list.flatMap(entry => {
      const model = ListedModelSchema.safeParse(entry)
      return model.success ? { modelId: model.data.id, type: 'chat' } : []
    })
  }
}

/** Anthropic's models take one of the two. */
export const pickSampling = ({ temperature, topP }: ModelOptions): CallSettings =>
  temperature === undefined ? { topP } : { temperature }

const ListedModelSchema = z.object({ type: z.literal('model'), id: z.string() })
