// What a model object is built from, what a call takes and what it gives.
import type { SharedV4ProviderOptions } from '@ai-sdk/provider'
import type { FinishReason, LanguageModelUsage, ModelMessage, PrepareStepFunction, TextStreamPart, ToolSet } from 'ai'
import type { ProviderModelInfo } from '../../providers/provider-records'
import type { MessageContentPart, MessageStatusEntry } from '../../session/message'
import type { ProviderOptions } from '../../settings/session-settings'

/** Takes the place of a provider's key. */
export interface SignIn {
  fetch: typeof globalThis.fetch
  /** The token of this moment: no text that people see may quote it. */
  readonly accessToken: string | undefined
}

/** Subclasses add their credentials and addresses. */
export interface ModelOptions {
  model: ProviderModelInfo
  temperature?: number
  topP?: number
  maxOutputTokens?: number
  signIn?: SignIn
  /** False asks for the whole reply at once; it is then delivered as a stream all the same. */
  stream?: boolean
}

export interface ChatCallOptions {
  signal?: AbortSignal
  tools?: ToolSet
  /** The most model steps in one call; absent or 0 sets no limit. */
  maxSteps?: number
  /** Runs before each step and may change its messages and tools. */
  prepareStep?: PrepareStepFunction<ToolSet>
  providerOptions?: ProviderOptions
  /** From here on old tool results are cleared from what later steps send. */
  contextPressure?: { thresholdTokens: number }
  /** Told before each step what is about to be sent. */
  onRequestResolved?: (request: ResolvedRequest) => void | Promise<void>
  sessionId?: string
  agentMode?: boolean

  // For `chat` only.
  onResultChange?: (result: ChatProgress) => void
  /** Null when the call ends. */
  onStatusChange?: (status: RetryingStatus | null) => void
}

export interface ResolvedRequest {
  callSettings: CallSettings
  modelMessages: ModelMessage[]
  tools: ToolSet
  stream: boolean
}

/** What a subclass settles for one call. */
export interface CallSettings {
  temperature?: number
  topP?: number
  maxOutputTokens?: number
  providerOptions?: SharedV4ProviderOptions
  system?: string
}

export interface ChatProgress {
  contentParts: MessageContentPart[]
  tokenCount?: number
  tokensUsed?: number
}

export interface ChatResult {
  contentParts: MessageContentPart[]
  usage: LanguageModelUsage
  finishReason: FinishReason
}

export type RetryingStatus = Extract<MessageStatusEntry, { type: 'retrying' }>

/** Errors are thrown, never delivered. */
export type ChatStreamPart =
  Exclude<TextStreamPart<ToolSet>, { type: 'error' }> | { type: 'status'; status: RetryingStatus }

export interface PaintRequest {
  prompt: string
  num: number
  images?: { imageUrl: string }[]
  aspectRatio?: string
}
