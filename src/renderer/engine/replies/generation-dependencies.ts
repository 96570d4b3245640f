// What the generation service needs of the rest of the program, which hands it over when it builds the service.
import type { ModelMessage, ToolSet } from 'ai'
import type { ChatCallOptions } from '../../../shared/models/call/model-call'
import type { ModelDependencies } from '../../../shared/models/call/model-dependencies'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import type { Message, MessageContentPart, MessageToolCallPart } from '../../../shared/session/message'
import type { CompactionPoint, Session, SessionType } from '../../../shared/session/session'
import type {
  AgentModeEntry,
  AgentModeValue,
  ProviderOptions,
  SessionSettings,
} from '../../../shared/settings/session-settings'
import type { Settings } from '../../../shared/settings/settings'
import type { AttachmentResolver } from '../../models/messages/attachment-resolver'
import type { AgentModeFailure } from '../../platform/crash-reports/report-agent-mode-error'
import type { TextRequest } from '../sessions/ask-for-text'
import type { GenerationEntry, GenerationRuntimeStore } from './running-replies'

export interface GenerationOptions {
  /** "send_message" for a new user turn, "regenerate" for every other start. */
  operationType?: 'send_message' | 'regenerate'
  /** Goes on with the message instead of answering the one before it. */
  appendToMessage?: boolean
  /** Calls of the message that run first. Where one has to wait for the user, the model isn't asked. */
  toolCalls?: ToolCallsToRun
  /** Taken in place of the session's own messages when the reply stands in it. */
  contextMessages?: Message[]
  /** The run, where it has been started together with the message; a stop since then is meant for it. */
  entry?: GenerationEntry
  /** Told of each further message that the reply goes on in, before that is stored. */
  onContinued?(messageId: string): void
  /** Also stops this run. */
  externalAbortSignal?: AbortSignal
  /** Agent mode is not suggested: the user has declined it, or nobody has asked anything. */
  skipAgentModeSuggestion?: boolean
  /** For the usage statistics. */
  agentModeEntrySource?: string
}

export interface ToolCallsToRun {
  /** As they were when they paused or broke off. */
  parts: readonly MessageToolCallPart[]
  /** The one that the user has allowed. */
  approvedId?: string
}

export interface GenerationDependencies {
  sessions: GenerationSessions
  settings: { getSettings(): Settings }
  models: {
    createContext(settings: SessionSettings): Promise<{ model: ModelObject; context: ModelDependencies }>
    /** Beside the conversation. */
    askForText(request: TextRequest): Promise<string>
  }
  preparation: {
    prepare(request: PreparationRequest): Promise<PreparedGeneration>
    /** The tools that the reply began with. */
    buildToolsForPausedToolCall(request: PreparationRequest): Promise<ToolSet>
  }
  runtime: GenerationRuntimeStore
  queue: GenerationQueue
  blobs: { get(key: string): Promise<string | null>; set(key: string, text: string): Promise<void> }
  attachments: AttachmentResolver
  capabilities: { supports(capability: 'agent-mode'): boolean }
  host: GenerationHost
  analytics: {
    trackGenerate(
      sessionId: string,
      sessionSettings: SessionSettings,
      settings: Settings,
      sessionType: SessionType | undefined,
      options: Pick<GenerationOptions, 'operationType' | 'agentModeEntrySource'>,
    ): void
    trackSuggestionDecision(sessionId: string, sessionSettings: SessionSettings, decision: TrackedDecision): void
    captureException(error: unknown, failure: AgentModeFailure): void
  }
  logger: { log(level: 'error' | 'warn' | 'info', message: string, details?: unknown): void }
}

export interface TrackedDecision {
  suggest: boolean
  fileCount: number
}

/** Every write takes a finished record; the service never changes one that it has handed over. */
export interface GenerationSessions {
  getSession(sessionId: string): Promise<Session | null>
  isSessionMissingError(error: unknown): boolean
  getSessionSettings(sessionId: string): Promise<SessionSettings | undefined>
  initializeTargetMessage(
    message: Message,
    sessionSettings: SessionSettings,
    settings: Settings,
    sessionType: SessionType | undefined,
  ): Promise<Message>
  persistStreamingMessage(sessionId: string, message: Message, options?: PersistOptions): Promise<void>
  /** Fails when the anchor is gone. */
  insertMessageAfter(sessionId: string, message: Message, anchorId: string): Promise<void>
  /** Shows the message without storing it. */
  updateStreamingCache(sessionId: string, message: Message): void
  findTargetMessageIndex(session: Session, messageId: string): { messages: Message[]; index: number } | null
  getCompactionPointsForTarget(session: Session, messageId: string): CompactionPoint[] | undefined
  /** Gives the message with the fields that tell of the failure. */
  handleGenerationError(
    error: unknown,
    message: Message,
    sessionSettings: SessionSettings,
    options: { agentMode: AgentModeValue; operationType?: string; toolCalls?: ToolCallsToRun },
  ): Message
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

export interface PersistOptions {
  refreshCounting?: boolean
  /** One of the writes on the way: a newer one may take its place. */
  checkpoint?: boolean
}

export interface GenerationHost {
  getConfig(): Promise<{ uuid: string }>
  getAgentModeEntry(sessionId: string, session: Session): AgentModeEntry
  /** Nobody waits for it. */
  setAgentMode(sessionId: string, value: AgentModeValue): void
  createPictureStorageKey(sessionId: string, messageId: string): string
  markFirstSuccessfulChatCompleted(): void
  afterMessageGenerated(sessionId: string, message: Message): void
  now(): number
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
  agentModeValue: AgentModeValue
  agentModeLocked: boolean
  agentModeSupported: boolean
  signal: AbortSignal
  providerOptions: ProviderOptions | undefined
  /** The reply goes on with the last message of the context. */
  preserveLastPromptMessageToolCalls: boolean
}

export interface PreparedGeneration {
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
