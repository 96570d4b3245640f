/*
 * Connects chats to OpenRouter through its own SDK provider, with the inherited `fetch` wrapped
 * for chat completion streams. Thoughts written into the text are taken out by a second wrapper
 * around the model.
 */
import type { LanguageModelV4 } from '@ai-sdk/provider'
import { createOpenRouter, type OpenRouterProvider } from '@openrouter/ai-sdk-provider'
import type { CallSettings, ChatCallOptions } from '../call/model-call'
import { createOpenAIChatCompletionSseFetch } from '../wire/chat-completions-stream'
import { withThinkExtraction } from '../wire/think-extraction'
import { OpenAIFormatModel } from './openai-format-model'

/** A router of models, with a form of its own for how much they think. */
export class OpenRouter extends OpenAIFormatModel {
  override readonly name = 'OpenRouter'
  protected readonly endpoint = this.options

  static override isSupportTextEmbedding(): boolean {
    return false
  }

  /**
   * Goes with the static answer above: the parent says yes to embeddings, so both have to be
   * overridden together.
   */
  override getTextEmbeddingModel(): undefined {
    return undefined
  }

  /**
   * The headers are asked for without call options, so they don't depend on the chat.
   */
  protected getProvider(): OpenRouterProvider {
    return createOpenRouter({
      apiKey: this.options.apiKey,
      baseURL: this.endpoint.apiHost,
      headers: this.getRequestHeaders(),
      compatibility: 'strict', // also tells what the reply took
      fetch: createOpenAIChatCompletionSseFetch(this.fetch),
    })
  }

  protected getChatModel(): LanguageModelV4 {
    return withThinkExtraction(this.getProvider().chat(this.modelId))
  }

  protected override getCallSettings({ providerOptions }: ChatCallOptions): CallSettings {
    const { temperature, topP, maxOutputTokens } = this.options
    // The router's own options pass through unchanged. Without them no provider options are sent.
    const { openrouter } = providerOptions ?? {}
    return { temperature, topP, maxOutputTokens, providerOptions: openrouter && { openrouter } }
  }
}
