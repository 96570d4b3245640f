// What a model object is made from, and what it is to its callers.
import type { EmbeddingModelV4 } from '@ai-sdk/provider'
import type { ModelMessage } from 'ai'
import type { ModelApiStyle, ProviderModelInfo, ProviderSettings } from '../../providers/provider-records'
import type { MessageContentPart } from '../../session/message'
import type { ToolUseScope } from '../../session/model-call-result'
import type { SessionSettings } from '../../settings/session-settings'
import type { Settings } from '../../settings/settings'
import type {
  ChatCallOptions,
  ChatResult,
  ChatStreamPart,
  ModelOptions,
  PaintRequest,
  SignIn,
} from '../call/model-call'
import type { ModelDependencies } from '../call/model-dependencies'

/** To list a provider's models, `settings` needs only provider and model, and `globalSettings` only `providers`. */
export interface ModelCreationContext {
  settings: Partial<SessionSettings>
  globalSettings: Partial<Settings>
  config: { uuid: string }
  dependencies: ModelDependencies
  /** The user's settings for the provider, with a sign-in that it shares with another. */
  providerSetting: ProviderSettings
  /** The user's address, else the provider's own, which is also the only one while the user is signed in. */
  formattedApiHost: string
  formattedApiPath: string
  /** Completed from the provider's default list and the catalogue. */
  model: ProviderModelInfo
  /** Nothing that counts while people use a sign-in. */
  effectiveApiKey: string
  signIn?: SignIn
}

/** One model of one provider, ready to be called any number of times. */
export interface ModelObject {
  readonly name: string
  readonly modelId: string
  readonly apiStyle?: ModelApiStyle

  /** Some models can use tools, but not well enough for every scope. */
  isSupportToolUse: (scope?: ToolUseScope) => boolean
  isSupportVision: () => boolean
  isSupportReasoning: () => boolean
  /** Without it the system text goes out as a user message. */
  isSupportSystemMessage: () => boolean

  chat: (messages: ModelMessage[], options: ChatCallOptions) => Promise<ChatResult>
  chatStream: (messages: ModelMessage[], options: ChatCallOptions) => AsyncIterable<ChatStreamPart>
  /** Gives data URLs, or bare base64 text of a PNG; the callback gets each one as soon as it is there. */
  paint: (
    request: PaintRequest,
    signal?: AbortSignal,
    onImage?: (dataUrl: string) => unknown | Promise<unknown>,
  ) => Promise<string[]>
  normalizeCompletedResponse: (parts: MessageContentPart[], finishReason: string | undefined) => MessageContentPart[]
  getTextEmbeddingModel: (options: ChatCallOptions) => EmbeddingModelV4 | undefined
  /** Absent where the service has no list of its models. */
  listModels?: () => Promise<ProviderModelInfo[]>
}

/** What every model takes from its chat, whoever serves it. */
export function readSessionOptions({ settings, model, signIn }: ModelCreationContext): ModelOptions {
  const { temperature, topP, maxTokens: maxOutputTokens, stream } = settings
  return { model, temperature, topP, maxOutputTokens, stream, signIn }
}
