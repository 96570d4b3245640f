/*
 * Carries chat and picture requests to a model through the AI SDK. `chatStream` and `chat` both
 * resolve the settings and go through `startReply`, which prepares the model and passes it to
 * `streamReply`; `chat` then gathers the parts into one reply and reports unexpected failures.
 * `paint` takes a path of its own, with the image model of the subclass. Subclasses supply
 * provider, chat model and secrets, and may override the settings.
 */
import type { EmbeddingModelV4, ImageModelV4, LanguageModelV4, ProviderV4 } from '@ai-sdk/provider'
import {
  generateImage,
  type LanguageModelMiddleware,
  type ModelMessage,
  type PrepareStepFunction,
  simulateStreamingMiddleware,
  type ToolSet,
  wrapLanguageModel,
} from 'ai'
import { ApiError } from '../../errors/errors'
import { ParlaneAIAPIError } from '../../errors/hosted-service-errors'
import type { ModelApiStyle } from '../../providers/provider-records'
import { normalizePlausibleProvider } from '../../providers/shipped-names'
import type { MessageContentPart } from '../../session/message'
import type { ToolUseScope } from '../../session/model-call-result'
import type {
  CallSettings,
  ChatCallOptions,
  ChatResult,
  ChatStreamPart,
  ModelOptions,
  PaintRequest,
} from '../call/model-call'
import type { ModelDependencies } from '../call/model-dependencies'
import { describeErrorBody, toProgramError } from '../call/provider-errors'
import { EMPTY_REPLY, finishDurations, processStreamChunk, pushPart } from '../call/reply-parts'
import { streamReply } from '../call/stream-reply'
import { sanitizeCallSettings } from '../generation/call-settings'
import { normalizeCompletedResponse } from '../generation/completed-response'
import { isExpectedGenerationError } from '../generation/expected-errors'
import { createMidRunToolResultRelief } from '../generation/tool-result-relief'
import { getReasoningControlCapabilities } from '../reasoning/capabilities'
import { isKimiFixedSamplingModel } from '../reasoning/model-families'
import { stripReasoningProviderOptions } from '../reasoning/provider-options'
import { wrapOpenAICompatibleNonStreamingModel } from '../wire/non-streaming'
import { getOpenAIImageSize } from '../wire/openai-images'
import type { ModelObject } from './model-object'

/**
 * One model of one provider. Subclasses say how the provider is reached and which settings it takes; asking, retrying,
 * tools and errors are the same for all. An object keeps nothing between calls.
 */
export abstract class AbstractAISDKModel<Options extends ModelOptions = ModelOptions> implements ModelObject {
  /** Names the provider in errors. */
  readonly name: string = 'AI SDK Model'
  readonly modelId: string

  constructor(
    readonly options: Options,
    protected readonly dependencies: ModelDependencies,
  ) {
    this.modelId = options.model.modelId
  }

  static isSupportTextEmbedding(): boolean {
    return false
  }

  protected abstract getProvider(options: ChatCallOptions): ProviderV4
  protected abstract getChatModel(options: ChatCallOptions): LanguageModelV4
  /** Keys and tokens: an error text that quotes one is shown without it. */
  protected abstract getSecrets(): (string | undefined)[]

  /**
   * Adds the sign-in's token, so that subclasses need to list only their own keys.
   */
  private get secrets(): (string | undefined)[] {
    return [...this.getSecrets(), this.options.signIn?.accessToken]
  }

  get apiStyle(): ModelApiStyle | undefined {
    return this.options.model.apiStyle
  }

  /**
   * A model without a list of capabilities counts as unable, here and in the two methods below.
   * The scope makes no difference unless a subclass overrides this.
   */
  isSupportToolUse(_scope?: ToolUseScope): boolean {
    return this.options.model.capabilities?.includes('tool_use') ?? false
  }

  isSupportVision(): boolean {
    return this.options.model.capabilities?.includes('vision') ?? false
  }

  isSupportReasoning(): boolean {
    return this.options.model.capabilities?.includes('reasoning') ?? false
  }

  isSupportSystemMessage(): boolean {
    return true
  }

  /**
   * A provider that offers no embeddings gives undefined here instead of throwing.
   */
  getTextEmbeddingModel(options: ChatCallOptions): EmbeddingModelV4 | undefined {
    return this.getProvider(options).embeddingModel?.(this.modelId)
  }

  normalizeCompletedResponse(parts: MessageContentPart[], finishReason: string | undefined): MessageContentPart[] {
    return normalizeCompletedResponse(parts, finishReason, this.modelId)
  }

  /** Delivers the reply as it arrives. Whoever stops reading ends the request. */
  chatStream(messages: ModelMessage[], options: ChatCallOptions): AsyncGenerator<ChatStreamPart, void> {
    // This method is no generator itself, so settings that can't be resolved throw at the call,
    // not at the first read. The hook gets the same settings object that is sent, which keeps its
    // report true.
    const settings = this.resolveCallSettings(options)
    return this.startReply(messages, options, settings, this.composePrepareStep(options, settings))
  }

  /** Gives the finished reply; `onResultChange` follows it as it grows. */
  async chat(messages: ModelMessage[], options: ChatCallOptions): Promise<ChatResult> {
    try {
      // The `await` matters: without it a rejection would bypass the `catch`, and `finally` would
      // clear the status while the reply is still coming.
      return await this._callChatCompletion(messages, options)
    } catch (error) {
      // `explainFailure` returns the error to throw and doesn't throw it itself.
      throw await this.explainFailure(error, messages.length, options)
    } finally {
      options.onStatusChange?.(null)
    }
  }

  /** One request after the other, and each hands over what it has brought: a failure costs no picture that is paid for. */
  async paint(
    { prompt, images = [], num, aspectRatio }: PaintRequest,
    signal?: AbortSignal,
    onImage?: (dataUrl: string) => unknown | Promise<unknown>,
  ): Promise<string[]> {
    const model = this.getImageModel()
    if (!model) throw new ApiError('Provider doesnt support image generation')
    const { maxImagesPerCall } = model
    // The SDK also allows a function or no value here; both are treated as one picture per
    // request.
    const most = typeof maxImagesPerCall === 'number' ? maxImagesPerCall : 1
    // With pictures to start from, the prompt becomes an object that holds text and addresses;
    // otherwise it stays plain text.
    const wanted = images.length ? { text: prompt, images: images.map(({ imageUrl }) => imageUrl) } : prompt
    const size = getOpenAIImageSize(this.modelId, aspectRatio)
    const urls: string[] = []
    // Counts the pictures received, not those asked for, so a short answer leads to another
    // request. For five pictures at two per call, `n` is 2, 2 and then 1.
    while (urls.length < num) {
      const n = Math.min(most, num - urls.length)
      // With `maxRetries: 0` the SDK doesn't repeat a failed request; the error goes straight to
      // the caller.
      const { images: painted } = await this.explainErrors(() =>
        generateImage({ model, prompt: wanted, n, size, abortSignal: signal, maxRetries: 0 }),
      )
      for (const { mediaType, base64 } of painted) {
        const url = `data:${mediaType};base64,${base64}`
        urls.push(url)
        // Awaited, so the next request starts only after the receiver is done, and a receiver that
        // throws ends the painting.
        await onImage?.(url)
      }
    }
    return urls
  }

  /**
   * Without an override, `paint` refuses with an error.
   */
  protected getImageModel(): ImageModelV4 | undefined {
    return undefined
  }

  protected getCallSettings(_options: ChatCallOptions): CallSettings {
    return {}
  }

  /**
   * Subclasses override `getCallSettings` to add their part; this method decides which reasoning
   * options they see and cleans up what they return.
   */
  protected resolveCallSettings(options: ChatCallOptions): CallSettings {
    const { model } = this.options
    // A model without a provider id can't be looked up, so its reasoning options are kept.
    const canSteer = !model.providerId || getReasoningControlCapabilities(model.providerId, model).supported
    const providerOptions = canSteer ? options.providerOptions : stripReasoningProviderOptions(options.providerOptions)
    // The filtered options replace the caller's before the subclass reads them; otherwise it would
    // translate options that the model can't take.
    const settings = this.getCallSettings({ ...options, providerOptions })
    if (!isKimiFixedSamplingModel(this.modelId, model.providerId)) return sanitizeCallSettings(settings)
    // These models accept no sampling values of the user's choosing, so temperature and the like
    // are left out. Settings are kept by name: one that a subclass adds later is dropped for these
    // models until it is listed here.
    const { maxOutputTokens, providerOptions: sent, system } = settings
    return sanitizeCallSettings({ maxOutputTokens, providerOptions: sent, system })
  }

  /** A reply that comes whole is replayed as a stream. */
  protected prepareChatModel(model: LanguageModelV4): LanguageModelV4 {
    const reachable = wrapLanguageModel({ model, middleware: PASS_PICTURE_ADDRESSES })
    // Only an explicit `false` turns streaming off; an unset option streams.
    if (this.options.stream !== false) return reachable
    // Models of the OpenAI style have a wrapper of their own for whole replies; the others use the
    // SDK's simulation.
    if (this.apiStyle === 'openai') return wrapOpenAICompatibleNonStreamingModel(reachable)
    return wrapLanguageModel({ model: reachable, middleware: simulateStreamingMiddleware() })
  }

  /**
   * Model and secrets are fetched anew for each reply, in keeping with the rule that the object
   * holds no state between calls.
   */
  private startReply(
    messages: ModelMessage[],
    options: ChatCallOptions,
    settings: CallSettings,
    prepareStep?: PrepareStepFunction<ToolSet>,
  ): AsyncGenerator<ChatStreamPart, void> {
    const { signal, tools, maxSteps } = options
    const model = this.prepareChatModel(this.getChatModel(options))
    const provider = { name: this.name, secrets: this.secrets }
    return streamReply({ model, messages, settings, prepareStep, signal, tools, maxSteps, provider })
  }

  /**
   * Reads the stream to its end and folds the parts into `reply`. Status parts go to their own
   * callback and never touch the reply. The `finish` part alone leads to a result; the other ways
   * out throw.
   */
  private async _callChatCompletion(messages: ModelMessage[], options: ChatCallOptions): Promise<ChatResult> {
    let reply = EMPTY_REPLY
    try {
      for await (const part of this.startReply(messages, options, this.resolveCallSettings(options))) {
        if (part.type === 'status') {
          options.onStatusChange?.(part.status)
          continue
        }
        // The reader of a whole reply has no use for half of one.
        if (part.type === 'abort') throw new DOMException('The request was stopped.', 'AbortError')
        if (part.type === 'finish') return this.finalizeResult(reply.contentParts, part, options)

        const now = Date.now()
        // A file that is no picture, or an empty one, adds nothing to the reply.
        if (part.type !== 'file') reply = processStreamChunk(reply, part, now)
        else if (part.file.mediaType.startsWith('image/') && part.file.base64) {
          const dataUrl = `data:${part.file.mediaType};base64,${part.file.base64}`
          // The picture is stored first, and the reply holds only its key, so the long data URL
          // doesn't travel with the message. If storing fails, the whole reply fails.
          const storageKey = await this.dependencies.storage.saveImage('response', dataUrl)
          reply = pushPart(reply, { type: 'image', storageKey }, now)
        }
        options.onResultChange?.({ contentParts: reply.contentParts })
      }
      // Reached when the stream runs dry without a `finish` part; a cut connection must not pass
      // for a complete reply.
      throw new ApiError(`Error from ${this.name}: The reply ended too early`)
    } catch (error) {
      // Hands over what has arrived, with its running durations closed, before the error moves on
      // to `chat`.
      options.onResultChange?.({ contentParts: finishDurations(reply.contentParts, Date.now()) })
      throw error
    }
  }

  private finalizeResult(
    parts: MessageContentPart[],
    { totalUsage: usage, finishReason }: Extract<ChatStreamPart, { type: 'finish' }>,
    options: ChatCallOptions,
  ): ChatResult {
    // Durations are closed before the parts are normalized, so the result holds no part that still
    // counts time.
    const contentParts = this.normalizeCompletedResponse(finishDurations(parts, Date.now()), finishReason)
    // The last report of a successful reply, and the only one with token counts.
    options.onResultChange?.({ contentParts, tokenCount: usage.outputTokens, tokensUsed: usage.totalTokens })
    return { contentParts, usage, finishReason }
  }

  /** The caller's hook, followed by the clearing of old tool results and the report of what is sent. */
  private composePrepareStep(
    options: ChatCallOptions,
    callSettings: CallSettings,
  ): PrepareStepFunction<ToolSet> | undefined {
    const { prepareStep, contextPressure, onRequestResolved, tools = {} } = options
    // With nothing to clear and nobody to tell, the caller's hook is passed on as it is, even when
    // undefined.
    if (!contextPressure && !onRequestResolved) return prepareStep
    // Made once for the whole reply, so its steps share one relief function.
    const relieve = contextPressure && createMidRunToolResultRelief(contextPressure)
    return async step => {
      const prepared = await prepareStep?.(step)
      // Messages that the caller's hook returns take precedence over those of the step.
      const messages = prepared?.messages ?? step.messages
      const relieved = relieve?.(messages)
      // Undefined means that the hook set no limit, and all tools are reported. An empty list is a
      // limit too, and none are.
      const active = prepared?.activeTools?.map(String)
      // Runs before the step is sent and sees the messages after clearing. As it is awaited, a
      // receiver that throws stops the step.
      await onRequestResolved?.({
        callSettings,
        modelMessages: relieved ?? messages,
        tools: active ? Object.fromEntries(Object.entries(tools).filter(([name]) => active.includes(name))) : tools,
        stream: this.options.stream !== false,
      })
      // Overrides only the messages, so other choices of the hook, such as its active tools,
      // survive.
      return relieved ? { ...prepared, messages: relieved } : prepared
    }
  }

  /** Always throws: the failure in the program's own terms, without keys and without markup. */
  handleError(error: unknown, suffix = ''): never {
    throw toProgramError(error, { name: `${this.name}${suffix}`, secrets: this.secrets })
  }

  sanitizeResponseBody(status: number | undefined, body: string | undefined): string {
    return describeErrorBody(status, body)
  }

  /** For requests beside the chat, which throw their failures. */
  protected async explainErrors<T>(request: () => Promise<T>): Promise<T> {
    try {
      return await request()
    } catch (error) {
      // A stop by the user keeps its name, by which callers can tell it from a failure.
      if (error instanceof Error && error.name === 'AbortError') throw error
      return this.handleError(error)
    }
  }

  /**
   * Picks the error that `chat` throws. A refusal of pictures becomes one of the program's own
   * errors and isn't reported; other errors come back unchanged, reported unless the user stopped
   * the request or the failure is an expected one.
   */
  private async explainFailure(error: unknown, messageCount: number, options: ChatCallOptions): Promise<unknown> {
    // Message and body are searched together, since the sentence may stand in either.
    if (error instanceof ApiError && `${error.message}${error.responseBody}`.includes(PICTURES_REFUSED)) {
      const { setting_parlaneai_first: isHostedFirst } = await this.dependencies.getRemoteConfig()
      const name = isHostedFirst ? 'model_not_support_image' : 'model_not_support_image_2'
      // If no error is known under that name, the original one is kept.
      return ParlaneAIAPIError.fromCodeName('model_not_support_image', name) ?? error
    }
    if (!options.signal?.aborted && !isExpectedGenerationError(error)) this.report(error, messageCount)
    return error
  }

  /**
   * The scope lasts only for the callback, so the capture must stay inside it; outside, the event
   * would lose these tags.
   */
  private report(error: unknown, messageCount: number) {
    const { providerId } = this.options.model
    this.dependencies.sentry.withScope(scope => {
      scope.setTag('component', 'ai-provider')
      scope.setTag('operation', 'chat_completion')
      scope.setTag('error_domain', 'ai-provider')
      scope.setTag('error_operation', 'chat_completion')
      scope.setTag('error_priority', 'high')
      scope.setTag('error_handled', 'true')
      scope.setTag('provider_name', normalizePlausibleProvider(providerId))
      scope.setExtra('messageCount', messageCount)
      this.dependencies.sentry.captureException(error)
    })
  }
}

// The SDK's warnings are for those who write a program with it, and they go to the console.
globalThis.AI_SDK_LOG_WARNINGS = false

/**
 * Compared letter by letter with what the service answers, so a change in wording here switches
 * the friendlier error off.
 */
const PICTURES_REFUSED = 'Invalid content type. image_url is only supported by certain models.'

/** The service fetches pictures itself; otherwise the SDK would, and it refuses addresses of this machine. */
const PASS_PICTURE_ADDRESSES: LanguageModelMiddleware = {
  specificationVersion: 'v4',
  overrideSupportedUrls: async ({ model }) => ({ ...(await model.supportedUrls), 'image/*': [/^https?:\/\//] }),
}
