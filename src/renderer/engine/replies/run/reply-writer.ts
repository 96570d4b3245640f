import type { ChatStreamPart } from '../../../../shared/models/call/model-call'
import {
  createMessage,
  type Message,
  type MessageContentPart,
  type MessageUsage,
} from '../../../../shared/session/message'
import { getToolCallPause } from '../../../core/pauses/pause-reasons'
import { applyPersistentToolCallPause } from '../../../core/pauses/paused-tool-calls'
import { hasPausedToolCallPart } from '../../../core/pauses/tool-call-parts'
import { finishAbortedGeneration, finishReply, type ReplyEnding } from '../../../core/session/ended-replies'
import { SessionNotFoundError } from '../../../core/session/session-errors'
import { STREAM_PERSIST_INTERVAL_MS, shouldPersistStreamingChunk } from '../../../core/session/streaming'
import { getLogger } from '../../../platform/logging/logger'
import { storage } from '../../../platform/storage'
import { StorageKeyGenerator } from '../../../platform/storage/storage-keys'
import { persistStreamingMessage, updateStreamingCache } from '../store/streaming-persistence'
import { createInitialState, processStreamChunk, type StreamCallbacks, type StreamState } from './stream-chunks'

const log = getLogger('generation-service')

/** One reply while it is being written: it takes what arrives, shows it at once, stores it now and then, and ends it. */
export class ReplyWriter {
  private stream: StreamState = createInitialState()
  private infoParts: readonly MessageContentPart[] = []
  private hasText = false
  /** What it took before it was paused. */
  private before: Pick<Message, 'usage' | 'generationDuration'> = {}
  private readonly startedAt = Date.now()
  private lastCheckpoint = this.startedAt
  private checkpointTimer: ReturnType<typeof setTimeout> | undefined
  private limitPauses: unknown[] = []

  constructor(
    private readonly sessionId: string,
    private message: Message,
  ) {}

  get isPaused(): boolean {
    return hasPausedToolCallPart(this.current)
  }

  /** With all that has arrived. */
  get current(): Message {
    return { ...this.message, contentParts: this.getContentParts() }
  }

  /** Notices at the top don't count. */
  get hasParts(): boolean {
    return this.stream.contentParts.length > 0
  }

  /** An empty message for the rest of this reply. */
  createContinuation(): Message {
    const { aiProvider, model, modelId, name, style, isStreamingMode, isToldByOthers } = this.message
    const named = { aiProvider, model, modelId, name, style, isStreamingMode, isToldByOthers }
    return { ...createMessage('assistant'), ...named, generating: true, status: [] }
  }

  /** What the reply holds before the first word of the model. */
  begin(infoParts: readonly MessageContentPart[], parts: readonly MessageContentPart[]): void {
    this.infoParts = infoParts
    this.stream = createInitialState(parts)
  }

  /** The model has read some. The chat has to show that before it calls its first tool. */
  noteTextsOfOthers(): void {
    this.show({ isToldByOthers: true })
  }

  /** Goes on where it was paused: what it holds stays, and what it has taken counts on. */
  resume(): void {
    this.begin([], this.message.contentParts)
    const { usage, generationDuration } = this.message
    this.before = { usage, generationDuration }
  }

  async take(chunk: ChatStreamPart): Promise<void> {
    const result = await processStreamChunk(chunk, this.stream, this.callbacks)
    this.stream = result.state
    if (result.persistentToolCallPause) this.pause(result.persistentToolCallPause)
    if (chunk.type === 'finish-step') this.pauseAtLimit()
    if (chunk.type === 'source') this.noteTextsOfOthers() // it has searched the web by itself
    if (result.skipUpdate) {
      if (result.statusChunk) this.show({ status: [result.statusChunk.status] })
      return
    }

    const contentParts = this.getContentParts()
    if (!this.hasText && contentParts.some(saysSomething)) {
      this.hasText = true
      this.message = { ...this.message, firstTokenLatency: Date.now() - this.startedAt }
    }
    this.show({ contentParts, ...((this.hasText || result.clearStatus) && { status: [] }) })
    this.planCheckpoint(chunk.type)
  }

  /**
   * A call that is refused at the limit fails while others of its step still run, and would pause these too. So it waits
   * for their results, which are there when the step or the stream ends.
   */
  pauseAtLimit(): void {
    for (const pause of this.limitPauses) this.stream = applyPersistentToolCallPause(this.stream, pause)
    this.limitPauses = []
  }

  /** Marks the call that the error holds up; false for any other error. */
  pause(error: unknown): boolean {
    const pause = getToolCallPause(error)
    if (pause?.pauseReason.type === 'tool_call_limit') this.limitPauses.push(error)
    else if (pause) this.stream = applyPersistentToolCallPause(this.stream, error)
    return pause !== null
  }

  /** The model has said everything. */
  settle(normalize: (parts: MessageContentPart[], finishReason?: string) => MessageContentPart[]): void {
    const { contentParts, finishReason } = this.stream
    this.stream = { ...this.stream, contentParts: normalize(contentParts, finishReason) }
  }

  // Endings. Each stores the reply for good; nothing is written after it.

  async complete(): Promise<Message> {
    return this.finish({ finishReason: this.stream.finishReason, ...this.measureEffort() })
  }

  /** It goes on in another message. */
  async endSteered(): Promise<void> {
    const { usage = this.message.usage, generationDuration } = this.measureEffort()
    await this.finish({ finishReason: 'steered', usage, generationDuration })
  }

  /** The program suggests work mode in place of an answer. */
  async endSuggesting(reason: string | undefined): Promise<void> {
    this.begin([], [{ type: 'agent-mode-suggestion', reason }])
    await this.finish({ finishReason: 'agent-mode-suggested' })
  }

  async endPaused(): Promise<void> {
    await this.finish({ finishReason: 'tool-call-paused', ...this.measureEffort() })
  }

  async endAborted(stoppedAt: number): Promise<void> {
    await this.end(finishAbortedGeneration(this.message, this.getContentParts(), stoppedAt))
  }

  /** `describe` adds what the user reads about the failure. What had arrived stays. */
  async endFailed(describe: (message: Message) => Message): Promise<void> {
    await this.end(describe(this.message))
  }

  private measureEffort() {
    const { usage, generationDuration = 0 } = this.before
    return {
      usage: addUsage(usage, this.stream.usage),
      generationDuration: generationDuration + Date.now() - this.startedAt,
    }
  }

  private finish(ending: ReplyEnding): Promise<Message> {
    return this.end(finishReply(this.current, ending, Date.now()))
  }

  private async end(message: Message): Promise<Message> {
    clearTimeout(this.checkpointTimer)
    this.message = message
    await persistStreamingMessage(this.sessionId, message, { refreshCounting: true })
    return message
  }

  private getContentParts(): MessageContentPart[] {
    return [...this.infoParts, ...this.stream.contentParts]
  }

  private show(fields: Partial<Message>): void {
    this.message = { ...this.message, ...fields }
    updateStreamingCache(this.sessionId, this.message)
  }

  /** A timer as well, since a model that falls silent sends no further piece that would ask for the next write. */
  private planCheckpoint(chunkType: string): void {
    const sinceLast = Date.now() - this.lastCheckpoint
    if (shouldPersistStreamingChunk(chunkType, sinceLast, STREAM_PERSIST_INTERVAL_MS)) this.writeCheckpoint()
    else this.checkpointTimer ??= setTimeout(() => this.writeCheckpoint(), STREAM_PERSIST_INTERVAL_MS - sinceLast)
  }

  /** The reply goes on meanwhile. */
  private writeCheckpoint(): void {
    clearTimeout(this.checkpointTimer)
    this.checkpointTimer = undefined
    this.lastCheckpoint = Date.now()
    persistStreamingMessage(this.sessionId, this.message, { checkpoint: true }).catch(error => {
      if (error instanceof SessionNotFoundError) return
      const errorType = error instanceof Error ? error.name : typeof error
      log.error('Failed to persist generation checkpoint', { errorType })
    })
  }

  private readonly callbacks: StreamCallbacks = {
    onFileReceived: async (mediaType, base64) => {
      const key = StorageKeyGenerator.picture(`${this.sessionId}:${this.message.id}`)
      await storage.setBlob(key, `data:${mediaType};base64,${base64}`)
      return key
    },
    onLargeToolResult: async (toolCallId, text) => {
      const key = await this.findFreeKey(`tool-result:${this.sessionId}:${toolCallId}`)
      await storage.setBlob(key, text)
      return key
    },
  }

  /** Some services number their calls anew in each reply, and an earlier result must stay. */
  private async findFreeKey(key: string): Promise<string> {
    return (await storage.getBlob(key)) === null ? key : `${key}:${crypto.randomUUID()}`
  }
}

function saysSomething(part: MessageContentPart): boolean {
  if (part.type === 'text' || part.type === 'reasoning') return part.text !== ''
  return part.type === 'image'
}

function addUsage(before: MessageUsage | undefined, now: MessageUsage | undefined): MessageUsage | undefined {
  if (!before || !now) return now ?? before
  const add = (field: keyof MessageUsage) =>
    before[field] === undefined ? now[field] : before[field] + (now[field] ?? 0)
  return {
    inputTokens: add('inputTokens'),
    outputTokens: add('outputTokens'),
    totalTokens: add('totalTokens'),
    reasoningTokens: add('reasoningTokens'),
    cachedInputTokens: add('cachedInputTokens'),
  }
}
