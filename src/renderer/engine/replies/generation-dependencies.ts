// What a reply is asked for with, and what the program hands to the service that writes it.
import type { ModelMessage, ToolSet } from 'ai'
import type { ChatCallOptions } from '../../../shared/models/call/model-call'
import type { ModelDependencies } from '../../../shared/models/call/model-dependencies'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import type { Message, MessageContentPart, MessageToolCallPart } from '../../../shared/session/message'
import type { CompactionPoint, Session } from '../../../shared/session/session'
import type { ProviderOptions, SessionSettings, WorkModeValue } from '../../../shared/settings/session-settings'
import type { Settings } from '../../../shared/settings/settings'
import type { AttachmentResolver } from '../../models/messages/attachment-resolver'
import type { GenerationEntry } from '../running/running-replies'

export interface GenerationOptions {
  /** "send_message" for a new user turn, "regenerate" for every other start. */
  operationType?: 'send_message' | 'regenerate'
  /** Goes on with the message instead of answering the one before it. */
  appendToMessage?: boolean
  /** Calls of the message that run first. Where one has to wait for the user, the model isn't asked. */
  toolCalls?: ToolCallsToRun
  /** Taken in place of the chat's own messages when the reply stands in it. */
  contextMessages?: Message[]
  /** The run, where it has been started together with the message; a stop since then is meant for it. */
  entry?: GenerationEntry
  /** Told of each further message that the reply goes on in, before that is stored. */
  onContinued?(messageId: string): void
  /** Also stops this run. */
  externalAbortSignal?: AbortSignal
  /** Work mode is not suggested: the user has declined it, or nobody has asked anything. */
  skipAgentModeSuggestion?: boolean
  /** For the usage statistics. */
  agentModeEntrySource?: 'suggestion_accept'
}

export interface ToolCallsToRun {
  /** As they were when they paused or broke off. */
  parts: readonly MessageToolCallPart[]
  /** The one that the user has allowed. */
  approvedId?: string
}

/** What stands above the replies, in `agent` and in the queue. */
export interface GenerationDependencies {
  preparation: {
    prepare(request: PreparationRequest): Promise<PreparedReply>
    /** The tools that the reply began with. */
    buildToolsForPausedToolCall(request: PreparationRequest): Promise<ToolSet>
  }
  queue: GenerationQueue
}

/** The messages that wait for the end of a reply. */
export interface GenerationQueue {
  /** The user has stopped the reply: what waits must not follow at once. */
  pause(sessionId: string): void
  /** The reply has ended. */
  wake(sessionId: string): void
  /** Nothing while another reply of the chat takes them in. `contextIds` name the messages that this one knows. */
  registerSteeringConsumer(sessionId: string, contextIds: ReadonlySet<string>): SteeringConsumer | undefined
}

/** Takes the messages that people want in the running reply out of the queue. */
export interface SteeringConsumer {
  /**
   * Stores them in the chat, the first one below the anchor. Gives the messages of the step together with all that have
   * come in so far, or nothing where none have.
   */
  inject(
    stepMessages: readonly ModelMessage[],
    anchorId: string,
  ): Promise<{ messages?: ModelMessage[]; consumed: Message[] }>
  /** Messages that were written below this one are meant for the reply too. */
  admitAnchor(messageId: string): void
  /** The reply has ended. */
  release(): void
}

export interface PreparationRequest {
  session: Session
  settings: SessionSettings
  globalSettings: Settings
  config: { uuid: string }
  /** Those before the index are the context. */
  messages: Message[]
  targetMessageIndex: number
  compactionPoints: CompactionPoint[] | undefined
  model: ModelObject
  modelContext: ModelDependencies
  attachments: AttachmentResolver
  agentModeValue: WorkModeValue
  agentModeLocked: boolean
  agentModeSupported: boolean
  signal: AbortSignal
  providerOptions: ProviderOptions | undefined
  /** The reply goes on with the last message of the context. */
  preserveLastPromptMessageToolCalls: boolean
}

export interface PreparedReply {
  coreMessages: ModelMessage[]
  tools: ToolSet
  chatOptions: ChatCallOptions
  /** Notices that stand at the top of the reply. */
  infoParts: MessageContentPart[]
  /** A search that was made before the model is asked; the reply begins with it. */
  fallbackToolCallPart?: MessageContentPart
  /** The prompt holds texts that people have neither written nor read. */
  isToldByOthers: boolean
}
