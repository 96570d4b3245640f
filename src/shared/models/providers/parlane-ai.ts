/*
 * Turns a call into a request to one of four gateway paths, chosen by the model's `apiStyle`. That
 * format decides three things which have to agree: the SDK provider, the settings with their
 * reasoning fields, and the way pictures are made. Requests of every format leave through
 * `parlaneAIFetch`, which wants a service key and adapts the replies. DeepSeek's reasoning models
 * get branches of their own within the formats, since they take other efforts and go without
 * sampling while they think.
 */
import { createAnthropic } from '@ai-sdk/anthropic'
import { createGoogleGenerativeAI } from '@ai-sdk/google'
import { createOpenAI } from '@ai-sdk/openai'
import { createOpenAICompatible, type OpenAICompatibleProvider } from '@ai-sdk/openai-compatible'
import type { EmbeddingModelV4, LanguageModelV4, ProviderV4 } from '@ai-sdk/provider'
import { type ModelMessage, streamText } from 'ai'
import { z } from 'zod'
import { ApiError } from '../../errors/errors'
import type { ModelApiStyle, ProviderModelInfo } from '../../providers/provider-records'
import type { ToolUseScope } from '../../session/model-call-result'
import type { ProviderOptions } from '../../settings/session-settings'
import type {
  CallSettings,
  ChatCallOptions,
  ChatResult,
  ChatStreamPart,
  ModelOptions,
  PaintRequest,
} from '../call/model-call'
import type { ModelDependencies } from '../call/model-dependencies'
import { getParlaneAPIOrigin } from '../hosted-service'
import { getLegacyOpenAICompatibleThinkingType } from '../reasoning/levels'
import { isDeepSeekReasoningModel, isDeepSeekWeakToolUse } from '../reasoning/model-families'
import {
  normalizeClaudeReasoningOptions,
  normalizeDeepSeekReasoningEffort,
  normalizeOpenAIReasoningOptions,
  pickOpenAICompatibleReasoningOptions,
} from '../reasoning/provider-options'
import { getRegistryModelMeta } from '../registry/model-registry'
import { addAnthropicCacheControl } from '../wire/anthropic-cache'
import { maybeWrapOpenAIChatCompletionSseResponse } from '../wire/chat-completions-stream'
import { buildGeminiImageConfig, maybeWrapGeminiErrorResponse } from '../wire/gemini'
import { withThinkExtraction } from '../wire/think-extraction'
import { AbstractAISDKModel } from './abstract-ai-sdk-model'
import { pickSampling } from './anthropic-format-model'

export interface ParlaneAIOptions extends ModelOptions {
  /**
   * Serves as the SDK's API key and as the bearer token. It may be empty until a request is made,
   * and then `parlaneAIFetch` throws.
   */
  serviceKey: string
  language?: string
  /** The style of pictures. */
  dalleStyle: string
}

/**
 * More than a label: the compatible provider is created under this name, and chat settings are
 * filed under the same key. If the two differed, the SDK would not find the reasoning fields.
 */
const NAME = 'ParlaneAI'

/** The hosted service: models of many makers behind one key, each asked in its maker's format. */
export class ParlaneAI extends AbstractAISDKModel<ParlaneAIOptions> {
  override readonly name = NAME

  constructor(
    options: ParlaneAIOptions,
    private readonly config: { uuid: string },
    dependencies: ModelDependencies,
  ) {
    // `stream` stands after the spread, so it is true whatever the caller chose. The model gets
    // its format here, before the methods below switch on it.
    super({ ...options, stream: true, model: withParlaneAIModelApiStyleFallback(options.model) }, dependencies)
  }

  static override isSupportTextEmbedding(): boolean {
    return true
  }

  /**
   * The DeepSeek check comes first and overrules the listed capabilities. After that a list
   * decides, even an empty one, and without a list a model counts as able if its type is `chat` or
   * not given.
   */
  override isSupportToolUse(scope?: ToolUseScope): boolean {
    const { capabilities, type = 'chat' } = this.options.model
    if (isDeepSeekWeakToolUse(this.modelId, scope)) return false
    return capabilities ? capabilities.includes('tool_use') : type === 'chat'
  }

  override isSupportSystemMessage(): boolean {
    return !WITHOUT_SYSTEM_MESSAGE.has(this.modelId)
  }

  protected getSecrets() {
    return [this.options.serviceKey]
  }

  /**
   * The gateway is built anew for each call, because its headers carry the session and mode of
   * that call.
   */
  protected getProvider(options: ChatCallOptions): ProviderV4 {
    return this.getGateway(options).provider
  }

  protected getChatModel(options: ChatCallOptions): LanguageModelV4 {
    return this.getGateway(options).model
  }

  /**
   * Embeddings take the compatible path whatever the format of the model.
   */
  override getTextEmbeddingModel(options: ChatCallOptions): EmbeddingModelV4 {
    return this.getOpenAICompatibleProvider(options).embeddingModel(this.modelId)
  }

  /** One for each format. Chat completions, which most makers speak, are the rule. */
  private getGateway(options: ChatCallOptions): { provider: ProviderV4; model: LanguageModelV4 } {
    const access = this.getAccess(options)
    switch (this.apiStyle) {
      case 'google': {
        // Google's SDK sends the key in a header of its own, so the bearer token is added by hand.
        // `headers` must follow the spread of `access`, or the plain ones would replace it.
        const headers = { ...access.headers, Authorization: `Bearer ${access.apiKey}` }
        const baseURL = `${getParlaneAPIOrigin()}/gateway/google-ai-studio/v1beta`
        const provider = createGoogleGenerativeAI({ ...access, headers, baseURL })
        return { provider, model: provider.chat(this.modelId) }
      }
      case 'anthropic': {
        const provider = createAnthropic({ ...access, baseURL: `${getParlaneAPIOrigin()}/gateway/anthropic/v1` })
        return { provider, model: provider.languageModel(this.modelId) }
      }
      case 'openai-responses': {
        const provider = createOpenAI({ ...access, baseURL: `${getParlaneAPIOrigin()}/gateway/openai-responses/v1` })
        return { provider, model: provider.responses(this.modelId) }
      }
      // Also takes models without a format. Here alone the model is wrapped to find thoughts
      // within the text.
      default: {
        const provider = this.getOpenAICompatibleProvider(options)
        return { provider, model: withThinkExtraction(provider.languageModel(this.modelId)) }
      }
    }
  }

  private getOpenAICompatibleProvider(options: ChatCallOptions): OpenAICompatibleProvider {
    const baseURL = `${getParlaneAPIOrigin()}/gateway/openai/v1`
    // `includeUsage` asks for the token counts, which a chat completion stream otherwise leaves
    // out.
    return createOpenAICompatible({ ...this.getAccess(options), name: NAME, baseURL, includeUsage: true })
  }

  private getAccess(options: ChatCallOptions) {
    return { apiKey: this.options.serviceKey, headers: getChatHeaders(options), fetch: this.parlaneAIFetch }
  }

  /**
   * An arrow function, so that `this` survives when an SDK calls it as a bare function. The key is
   * checked here and not in the constructor, which lets a model without one still be created and
   * asked what it supports.
   */
  private readonly parlaneAIFetch: typeof globalThis.fetch = async (url, init) => {
    if (!this.options.serviceKey) throw new ApiError('Please log in to ParlaneAI first')
    const options = { parseParlaneRemoteError: true }
    const response = await this.dependencies.request.fetchWithOptions(url, init, options)
    // The inner wrapper sees the response first, the one for streams gets its result. Both are
    // told the URL, as one function serves all the formats.
    return maybeWrapOpenAIChatCompletionSseResponse(url, init, maybeWrapGeminiErrorResponse(url, response))
  }

  protected override getCallSettings({ providerOptions = {} }: ChatCallOptions): CallSettings {
    switch (this.apiStyle) {
      case 'anthropic':
        return this.getAnthropicSettings(providerOptions)
      case 'google': {
        const thinkingConfig = providerOptions.google?.thinkingConfig
        return { ...this.getSampling(), providerOptions: thinkingConfig && { google: { thinkingConfig } } }
      }
      case 'openai-responses':
        return this.getResponsesSettings(providerOptions)
      default:
        return this.getChatCompletionsSettings(providerOptions)
    }
  }

  /**
   * With `thinks`, temperature and topP are left out and the token limit stays.
   */
  private getSampling(thinks = false): CallSettings {
    const { temperature, topP, maxOutputTokens } = this.options
    return thinks ? { maxOutputTokens } : { temperature, topP, maxOutputTokens }
  }

  private getAnthropicSettings({ claude }: ProviderOptions): CallSettings {
    const { maxOutputTokens, model } = this.options
    const isDeepSeek = isDeepSeekReasoningModel(this.modelId)
    // Anything but 'disabled' counts as thinking, so a DeepSeek model without a setting is sent no
    // sampling either.
    const thinks = isDeepSeek && claude?.thinking?.type !== 'disabled'
    const effort = thinks ? normalizeDeepSeekReasoningEffort(this.modelId, claude?.effort) : undefined
    // The effort travels beside a thinking setting and not without one. Thinking of 2000 tokens
    // with effort 'max' sends both; no thinking setting sends neither.
    const ofDeepSeek = claude?.thinking && { thinking: claude.thinking, ...(effort && { effort }) }
    const anthropic = isDeepSeek ? ofDeepSeek : normalizeClaudeReasoningOptions(this.modelId, claude)
    // A limit from the settings goes out as it is, and the default steps in when there is none. It
    // follows the sampling, so it wins over a limit from there.
    return {
      ...(!thinks && pickSampling(this.options)),
      maxOutputTokens: maxOutputTokens ?? getDefaultAnthropicMaxOutputTokens(model),
      providerOptions: anthropic && { anthropic },
    }
  }

  private getResponsesSettings({ openai }: ProviderOptions): CallSettings {
    const effort = openai?.reasoningEffort
    const isDeepSeek = isDeepSeekReasoningModel(this.modelId)
    // 'none' is let through by name, since it switches reasoning off and is no level to normalise.
    // With 'medium', which DeepSeek refuses, `ofDeepSeek` is undefined and just `store: false`
    // remains.
    const isAccepted = effort === 'none' || normalizeDeepSeekReasoningEffort(this.modelId, effort)
    // The SDK judges by the model id whether a model reasons. `forceReasoning` makes it treat this
    // one so.
    const ofDeepSeek = isAccepted ? { reasoningEffort: effort, forceReasoning: true } : undefined
    const reasoning = isDeepSeek ? ofDeepSeek : normalizeOpenAIReasoningOptions(this.modelId, openai)
    return {
      ...this.getSampling(isDeepSeek && effort !== 'none'),
      providerOptions: { openai: { ...reasoning, store: false } },
    }
  }

  private getChatCompletionsSettings(options: ProviderOptions): CallSettings {
    if (!isDeepSeekReasoningModel(this.modelId)) {
      const reasoning = pickOpenAICompatibleReasoningOptions(this.modelId, options)
      return {
        ...this.getSampling(),
        // The SDK reads a provider's own fields under its name, letter by letter.
        providerOptions: reasoning && { openaiCompatible: reasoning, [NAME]: reasoning },
      }
    }
    const { deepseek, openaiCompatible } = options
    // The newer DeepSeek setting wins, and the older switch counts when that is missing. From `{
    // enabled: false }` comes 'disabled', so `thinking` is sent as disabled and a temperature of
    // 0.5 is kept. With neither setting the type is undefined, which counts as thinking and leaves
    // the sampling out.
    const type = deepseek?.thinking?.type ?? getLegacyOpenAICompatibleThinkingType(openaiCompatible?.reasoning)
    const reasoningEffort = normalizeDeepSeekReasoningEffort(this.modelId, deepseek?.reasoningEffort)
    const reasoning = { ...(type && { thinking: { type } }), ...(reasoningEffort && { reasoningEffort }) }
    return {
      ...this.getSampling(type !== 'disabled'),
      providerOptions: type || reasoningEffort ? { [NAME]: reasoning } : undefined,
    }
  }

  override chat(messages: ModelMessage[], options: ChatCallOptions): Promise<ChatResult> {
    return super.chat(this.markForCache(messages), options)
  }

  override chatStream(messages: ModelMessage[], options: ChatCallOptions): AsyncGenerator<ChatStreamPart, void> {
    return super.chatStream(this.markForCache(messages), options)
  }

  /**
   * Both `chat` and `chatStream` pass through here, so the cache marks don't depend on how a reply
   * is fetched. Other formats get the same array back.
   */
  private markForCache(messages: ModelMessage[]): ModelMessage[] {
    return this.apiStyle === 'anthropic' ? addAnthropicCacheControl(messages) : messages
  }

  /** Gives data URLs, or for most models the bare base64 text of PNG pictures. */
  override paint(
    request: PaintRequest,
    signal?: AbortSignal,
    onImage?: (image: string) => unknown | Promise<unknown>,
  ): Promise<string[]> {
    // Wraps both ways of painting, so that their failures are explained alike.
    return this.explainErrors(() =>
      this.apiStyle === 'google'
        ? this.paintWithGemini(request, signal, onImage)
        : this.paintWithParlaneAPI(request, signal, onImage),
    )
  }

  /** The model answers one request with one picture or several, so the requests follow each other. */
  private async paintWithGemini(
    { prompt, images = [], num, aspectRatio }: PaintRequest,
    signal?: AbortSignal,
    onImage?: (image: string) => unknown | Promise<unknown>,
  ): Promise<string[]> {
    const imageConfig = buildGeminiImageConfig(aspectRatio)
    const pictures = images.map(({ imageUrl }) => ({ type: 'image' as const, image: imageUrl }))
    const urls: string[] = []
    // `num` counts requests, not pictures: two requests answered with two pictures each give four
    // URLs. Zero gives an empty list.
    for (let request = 0; request < num; request++) {
      const { stream } = streamText({
        model: this.prepareChatModel(this.getChatModel({})),
        messages: [{ role: 'user', content: [...pictures, { type: 'text', text: prompt }] }],
        abortSignal: signal,
        maxRetries: 0,
        providerOptions: { google: { responseModalities: ['TEXT', 'IMAGE'], ...(imageConfig && { imageConfig }) } },
        onError: () => {}, // The stream tells, too.
      })
      for await (const part of stream) {
        // `streamText` reports failures and stops as parts of the stream and doesn't throw them.
        // Unless they are thrown here, the loop would end quietly and a failed request would look
        // like one with few pictures.
        if (part.type === 'error') throw part.error
        if (part.type === 'abort') throw new DOMException('The request was stopped.', 'AbortError')
        // Text and other parts that come along with the pictures are passed over.
        if (part.type !== 'file' || !part.file.mediaType.startsWith('image/') || !part.file.base64) continue
        const url = `data:${part.file.mediaType};base64,${part.file.base64}`
        urls.push(url)
        // Awaited before the next part is read, so pictures are handed over one by one and in
        // order. If the callback fails, the painting ends with its error.
        await onImage?.(url)
      }
    }
    return urls
  }

  private paintWithParlaneAPI(
    request: PaintRequest,
    signal?: AbortSignal,
    onImage?: (image: string) => unknown | Promise<unknown>,
  ): Promise<string[]> {
    const paintOne = async () => {
      const image = await this.callImageGeneration(request, signal)
      await onImage?.(image)
      return image
    }
    // The requests start together. The result keeps their order, but `onImage` hears of the
    // pictures as they arrive. One failure rejects the whole, even if other pictures have already
    // been handed over.
    return Promise.all(Array.from({ length: request.num }, paintOne))
  }

  private async callImageGeneration(
    { prompt, images = [], aspectRatio }: PaintRequest,
    signal?: AbortSignal,
  ): Promise<string> {
    const { serviceKey, dalleStyle, language } = this.options
    // Fields that are undefined vanish in `JSON.stringify`, so an empty model id or an empty list
    // of images is left out of the body.
    const body = {
      prompt,
      model: this.modelId || undefined,
      images: images.length ? images.map(({ imageUrl }) => ({ image_url: imageUrl })) : undefined,
      response_format: 'b64_json',
      style: dalleStyle,
      aspect_ratio: aspectRatio,
      uuid: this.config.uuid,
      language,
    }
    // No SDK stands between, so the token and the content type are set by hand. The check for a
    // missing key still applies.
    const response = await this.parlaneAIFetch(`${getParlaneAPIOrigin()}/api/ai/paint`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${serviceKey}`, 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
      signal,
    })
    // A reply of another shape and one with an empty list both leave `image` undefined and end in
    // the same error. Of several pictures the first is taken.
    const [image] = PaintedSchema.safeParse(await response.json()).data?.data ?? []
    if (!image) throw new ApiError('Invalid response format from image generation API')
    return image.b64_json
  }
}

const PaintedSchema = z.object({ data: z.array(z.object({ b64_json: z.string() })) })

/**
 * Compared with the whole id, letter by letter, so a longer variant of a name is not covered.
 */
const WITHOUT_SYSTEM_MESSAGE: ReadonlySet<string> = new Set([
  'o1-mini',
  'gemini-2.0-flash-exp',
  'gemini-2.0-flash-thinking-exp',
  'gemini-2.0-flash-exp-image-generation',
])

/** By which the service keeps the requests of one chat together. */
function getChatHeaders({ sessionId = '', agentMode = false }: ChatCallOptions): Record<string, string> {
  // Both headers are present in any case: without options the session is an empty string and the
  // mode is 'false'.
  return { 'parlane-session-id': sessionId, 'parlane-agent-mode': String(agentMode) }
}

/** The format of a model that was stored without one. */
export function inferParlaneAIModelApiStyle(modelId: string): ModelApiStyle | undefined {
  // Case doesn't matter, but the id has to begin with the maker's prefix. Undefined leads to chat
  // completions, the default of the switches above.
  const id = modelId.toLowerCase()
  if (id.startsWith('gemini-')) return 'google'
  return id.startsWith('claude-') ? 'anthropic' : undefined
}

/**
 * A stored format wins, so a DeepSeek model marked 'anthropic' stays so, while 'claude-x' without
 * one becomes 'anthropic'. The model passed in is not changed: it comes back itself if nothing was
 * added, else as a copy.
 */
export function withParlaneAIModelApiStyleFallback(model: ProviderModelInfo): ProviderModelInfo {
  const apiStyle = model.apiStyle ?? inferParlaneAIModelApiStyle(model.modelId)
  return apiStyle === model.apiStyle ? model : { ...model, apiStyle }
}

/** Tokens. The format wants a limit, and the service's is lower than that of most models. */
export const DEFAULT_PARLANEAI_ANTHROPIC_MAX_OUTPUT_TOKENS = 8192

/**
 * The model's own limit comes before the registry's, and the service's caps either: 64,000 gives
 * 8192 and 4096 stays. An unknown limit, zero or a negative one gives 8192 too, so the result is
 * above zero.
 */
export function getDefaultAnthropicMaxOutputTokens({ modelId, maxOutput }: ProviderModelInfo): number {
  const limit = maxOutput ?? getRegistryModelMeta('claude', modelId)?.maxOutput
  return limit && limit > 0
    ? Math.min(limit, DEFAULT_PARLANEAI_ANTHROPIC_MAX_OUTPUT_TOKENS)
    : DEFAULT_PARLANEAI_ANTHROPIC_MAX_OUTPUT_TOKENS
}
