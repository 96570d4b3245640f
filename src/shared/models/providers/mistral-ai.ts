/*
 * Builds a Mistral chat model on the AI SDK from the host, key and model id in the options.
 * Requests leave through the inherited `fetch`, wrapped for chat completion streams, and the model
 * is wrapped in turn to take the thoughts out of the text.
 */
import { createMistral, type MistralProvider } from '@ai-sdk/mistral'
import type { LanguageModelV4 } from '@ai-sdk/provider'
import type { CallSettings } from '../call/model-call'
import { createOpenAIChatCompletionSseFetch } from '../wire/chat-completions-stream'
import { withThinkExtraction } from '../wire/think-extraction'
import { OpenAIFormatModel } from './openai-format-model'

/** Nearly OpenAI's format, but thoughts come among the text, and documents are read by the service. */
export class MistralAI extends OpenAIFormatModel {
  override readonly name = 'MistralAI'
  /**
   * The host is used just as given, since this is the options object itself.
   */
  protected readonly endpoint = this.options

  protected getProvider(): MistralProvider {
    return createMistral({
      apiKey: this.options.apiKey,
      baseURL: this.endpoint.apiHost,
      fetch: createOpenAIChatCompletionSseFetch(this.fetch),
    })
  }

  protected getChatModel(): LanguageModelV4 {
    return withThinkExtraction(this.getProvider().chat(this.modelId))
  }

  /**
   * Takes no call options, so reasoning settings of a chat have no effect here.
   */
  protected override getCallSettings(): CallSettings {
    const { temperature, topP, maxOutputTokens } = this.options
    const mistral = { documentImageLimit: 8, documentPageLimit: 64 }
    return { temperature, topP, maxOutputTokens, providerOptions: { mistral } }
  }
}
