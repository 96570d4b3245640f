/*
 * Speaks Google's format for chat, pictures and the list of models. Subclasses supply only the key
 * and host through `getAccess`, which is read anew at each use. Chat and pictures go through the
 * SDK's provider, while the list is fetched directly, with the same base address and extra
 * headers. Errors of pictures and lists pass through `explainErrors`.
 */
import { createGoogleGenerativeAI, type GoogleGenerativeAIProvider } from '@ai-sdk/google'
import type { LanguageModelV4 } from '@ai-sdk/provider'
import { generateText } from 'ai'
import { z } from 'zod'
import { ApiError } from '../../errors/errors'
import { lenient } from '../../lenient'
import type { ProviderModelInfo } from '../../providers/provider-records'
import type { CallSettings, ChatCallOptions, ModelOptions, PaintRequest } from '../call/model-call'
import { createFetchWithProxy } from '../fetch-with-proxy'
import { normalizeGoogleThinkingConfig } from '../reasoning/provider-options'
import { normalizeGeminiHost } from '../wire/api-hosts'
import { buildGeminiImageConfig, isGeminiImageModel } from '../wire/gemini'
import { fetchModelList } from '../wire/model-list'
import { AbstractAISDKModel } from './abstract-ai-sdk-model'
import type { ServiceAccess } from './anthropic-format-model'

/** Google's generated content, whoever serves it. */
export abstract class GoogleFormatModel<Options extends ModelOptions> extends AbstractAISDKModel<Options> {
  protected abstract getAccess(): ServiceAccess

  /**
   * A hook for subclasses. `listModels` calls it without options, so an override has to cope with
   * undefined.
   */
  protected getRequestHeaders(_options?: ChatCallOptions): Record<string, string> {
    return {}
  }

  override isSupportSystemMessage(): boolean {
    // Ids are compared whole, so a variant with another ending counts as supporting system
    // messages.
    return !WITHOUT_SYSTEM_MESSAGE.has(this.modelId)
  }

  protected getBaseUrl(): string {
    return normalizeGeminiHost(this.getAccess().apiHost).apiHost
  }

  protected getProvider(options: ChatCallOptions): GoogleGenerativeAIProvider {
    const { apiKey, useProxy } = this.getAccess()
    return createGoogleGenerativeAI({
      apiKey,
      baseURL: this.getBaseUrl(),
      headers: this.getRequestHeaders(options),
      fetch: createFetchWithProxy(useProxy, this.dependencies),
    })
  }

  protected getChatModel(options: ChatCallOptions): LanguageModelV4 {
    return this.getProvider(options).chat(this.modelId)
  }

  protected override getCallSettings({ providerOptions }: ChatCallOptions): CallSettings {
    const { temperature, topP, maxOutputTokens } = this.options
    // A thinking setting can outlive a change of model, so it is dropped for models that don't
    // reason.
    const thinking = this.isSupportReasoning() ? providerOptions?.google?.thinkingConfig : undefined
    const thinkingConfig = thinking && normalizeGoogleThinkingConfig(this.modelId, thinking)
    return {
      temperature,
      topP,
      maxOutputTokens,
      providerOptions: {
        google: {
          safetySettings: SAFETY_SETTINGS,
          ...(thinkingConfig && { thinkingConfig }),
          ...(isGeminiImageModel(this.modelId) && { responseModalities: ['TEXT', 'IMAGE'] }),
        },
      },
    }
  }

  /** The model answers one request with one picture or several, so the requests follow each other. */
  override async paint(
    { prompt, images = [], num, aspectRatio }: PaintRequest,
    signal?: AbortSignal,
    onImage?: (dataUrl: string) => unknown | Promise<unknown>,
  ): Promise<string[]> {
    // Checked before the loop, so a wrong model costs no request.
    if (!isGeminiImageModel(this.modelId)) throw new ApiError('This Gemini model does not support image generation')
    const imageConfig = buildGeminiImageConfig(aspectRatio)
    const pictures = images.map(({ imageUrl }) => ({ type: 'image' as const, image: imageUrl }))
    const urls: string[] = []
    // `num` counts requests, not pictures: 3 requests with two pictures each return 6 addresses,
    // and 0 returns an empty list.
    for (let request = 0; request < num; request++) {
      // With `maxRetries: 0` the SDK doesn't repeat a failed request. If a later request throws,
      // the list is never returned, but `onImage` has already had the earlier pictures.
      const { files } = await this.explainErrors(() =>
        generateText({
          model: this.getChatModel({}),
          messages: [{ role: 'user', content: [...pictures, { type: 'text', text: prompt }] }],
          abortSignal: signal,
          maxRetries: 0,
          providerOptions: { google: { responseModalities: ['TEXT', 'IMAGE'], ...(imageConfig && { imageConfig }) } },
        }),
      )
      for (const { mediaType, base64 } of files) {
        // A model can return files that aren't pictures, or empty ones; neither is counted.
        if (!mediaType.startsWith('image/') || !base64) continue
        const url = `data:${mediaType};base64,${base64}`
        urls.push(url)
        // Awaited, so the next picture or request waits for the handler, and a handler that throws
        // ends the painting.
        await onImage?.(url)
      }
    }
    return urls
  }

  protected getSecrets() {
    // Read through `getAccess`, so a subclass doesn't have to name its key a second time.
    return [this.getAccess().apiKey]
  }

  /** The key goes into a header: addresses end up in logs. */
  async listModels(): Promise<ProviderModelInfo[]> {
    const { apiKey, useProxy } = this.getAccess()
    const url = `${this.getBaseUrl()}/models`
    // The SDK isn't used here, so the key header is set by hand. It comes last, so extra headers
    // can't replace it.
    const headers = { ...this.getRequestHeaders(), 'x-goog-api-key': apiKey }
    const list = await this.explainErrors(() => fetchModelList(this.dependencies, 'models', { url, headers, useProxy }))
    return list
      .flatMap((entry): ProviderModelInfo[] => {
        // An entry that doesn't fit the schema gives undefined and is skipped, so one odd entry
        // doesn't cost the whole list.
        const model = ListedModelSchema.safeParse(entry).data
        if (!model?.name.includes('gemini')) return []
        // 'models/gemini-2.5-flash' with 'generateContent' is kept as 'gemini-2.5-flash'. An entry
        // that only has 'embedContent', or names no methods, is left out.
        if (!model.supportedGenerationMethods?.some(method => method.includes('generate'))) return []
        return [
          {
            modelId: model.name.replace('models/', ''),
            nickname: model.displayName,
            type: 'chat',
            contextWindow: model.inputTokenLimit,
            maxOutput: model.outputTokenLimit,
          },
        ]
      })
      .sort((a, b) => a.modelId.localeCompare(b.modelId))
  }
}

/**
 * Only `name` is a plain requirement, because the filter and the id are both built on it.
 */
const ListedModelSchema = z.object({
  name: z.string(),
  displayName: lenient(z.string()),
  inputTokenLimit: lenient(z.number()),
  outputTokenLimit: lenient(z.number()),
  supportedGenerationMethods: lenient(z.array(z.string())),
})

const WITHOUT_SYSTEM_MESSAGE = new Set([
  'gemini-2.0-flash-exp',
  'gemini-2.0-flash-thinking-exp',
  'gemini-2.0-flash-exp-image-generation',
  'gemini-2.5-flash-image-preview',
])

/**
 * Sent with each chat call, so that Google's adjustable filters don't block an answer in these
 * four categories.
 */
const SAFETY_SETTINGS = [
  'HARM_CATEGORY_DANGEROUS_CONTENT',
  'HARM_CATEGORY_HARASSMENT',
  'HARM_CATEGORY_HATE_SPEECH',
  'HARM_CATEGORY_SEXUALLY_EXPLICIT',
].map(category => ({ category, threshold: 'BLOCK_NONE' }))
