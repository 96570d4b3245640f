// Folds what a model sends, piece by piece, into the parts of its reply.

import { cutText } from '../../../../shared/cut-text'
import { BaseError } from '../../../../shared/errors/errors'
import type { ChatStreamPart } from '../../../../shared/models/call/model-call'
import {
  EMPTY_REPLY,
  endSpeech,
  finishDurations,
  processStreamChunk as foldSpeech,
  pushPart,
  type ReplyState,
} from '../../../../shared/models/call/reply-parts'
import { isPersistentToolCallPauseError } from '../../../../shared/models/generation/pause-errors'
import type {
  MessageContentPart,
  MessageStatusEntry,
  MessageToolCallPart,
  MessageUsage,
} from '../../../../shared/session/message'
import type { ProviderMetadata } from '../../../../shared/session/provider-metadata'
import { extractToolResultImage } from '../../../../shared/session/tool-result-image'
import {
  finalizeToolCallDuration,
  getToolInputDelta,
  getToolInputId,
  isSamePreparingProgress,
  type PreparingProgress,
  TOOL_RESULT_PREVIEW_LENGTH,
  TOOL_RESULT_SIZE_LIMIT,
} from '../../../core/session/streaming'
import { ToolInputProgress } from './tool-input-progress'

/**
 * Chunks are folded into a new state and the old one is not changed, except for the `input` object
 * in `preparingToolInput`, which consecutive states share and which grows in place.
 */
export interface StreamState extends ReplyState {
  /**
   * Set while a tool input is, or may be, on its way. Text, a picture, the matching call or the
   * end of the stream removes it.
   */
  readonly preparingToolInput?: PreparingToolInput
  /** The step of the model that new tool calls belong to. */
  readonly stepIndex: number
  readonly usage?: MessageUsage
  readonly finishReason?: string
}

interface PreparingToolInput {
  /**
   * Missing when the end of reasoning opened the entry on a guess, since no call has been
   * announced by then.
   */
  readonly toolCallId?: string
  readonly toolName?: string
  readonly providerMetadata?: ProviderMetadata
  readonly startedAt: number
  readonly input: ToolInputProgress
  /** As last shown. */
  readonly progress?: PreparingProgress
}

/**
 * The two fail differently: a rejected `onFileReceived` makes `processStreamChunk` reject too,
 * while a rejected `onLargeToolResult` is caught and the whole result stays in the part.
 */
export interface StreamCallbacks {
  /** Stores a picture and gives its storage key. */
  onFileReceived: (mediaType: string, base64: string) => Promise<string>
  /** Stores the full text of a large result and gives its storage key. */
  onLargeToolResult?: (toolCallId: string, text: string) => Promise<string>
}

export interface ChunkResult {
  state: StreamState
  /** The parts did not change in a way that has to be shown or stored. */
  skipUpdate?: boolean
  /**
   * ReplyWriter shows this only together with `skipUpdate`; otherwise it looks at `clearStatus`.
   */
  statusChunk?: { type: 'status'; status: MessageStatusEntry }
  clearStatus?: boolean
  /** The tool did not run: it waits for the user. The caller marks the call. */
  persistentToolCallPause?: unknown
}

type Chunk<Type extends ChatStreamPart['type']> = Extract<ChatStreamPart, { type: Type }>

/** A reply that is continued starts with its parts, and its steps go on counting. */
export function createInitialState(parts: readonly MessageContentPart[] = []): StreamState {
  // Parts without a step count as -1, so steps 0 and 2 give 3, and a reply without tool calls
  // starts at 0.
  const steps = parts.map(part => (part.type === 'tool-call' ? (part.stepIndex ?? -1) : -1))
  return { ...EMPTY_REPLY, contentParts: [...parts], stepIndex: Math.max(-1, ...steps) + 1 }
}

/**
 * Await each result and pass its state on with the next chunk. Two chunks folded from the same
 * state would each lose what the other added.
 */
export async function processStreamChunk(
  chunk: ChatStreamPart,
  state: StreamState,
  callbacks: StreamCallbacks,
): Promise<ChunkResult> {
  // Read once before anything is awaited, so the time spent storing a result does not count
  // towards the duration of its call.
  const now = Date.now()
  switch (chunk.type) {
    case 'text-delta':
      // Text shows that the silence after reasoning was no tool input after all, so the guess is
      // given up.
      return { state: { ...foldSpeech(state, chunk, now), preparingToolInput: undefined } }
    case 'reasoning-start':
    case 'reasoning-delta':
      return { state: foldSpeech(state, chunk, now) }
    case 'reasoning-end': {
      // Some models fall silent here while they write the input of a tool, so this may be the beginning of one.
      const preparingToolInput = { startedAt: now, input: new ToolInputProgress() }
      return preparing({ ...foldSpeech(state, chunk, now), preparingToolInput }, {})
    }
    case 'tool-input-start': {
      const { toolName, providerMetadata } = chunk
      const toolCallId = getToolInputId(chunk)
      // Progress starts from a fresh object, because appending changes it in place and the text of
      // an earlier input would count here as well.
      const preparingToolInput = {
        toolCallId,
        toolName,
        providerMetadata,
        startedAt: now,
        input: new ToolInputProgress(),
      }
      return preparing({ ...endSpeech(state, now), preparingToolInput }, { toolName })
    }
    case 'tool-input-delta':
      return continueToolInput(chunk, endSpeech(state, now), now)
    case 'tool-input-end': {
      const { preparingToolInput } = state
      // What came with the start wins over what comes with the end. The entry outlives the end of
      // the input, because the call that follows still takes this metadata from it.
      const providerMetadata = preparingToolInput?.providerMetadata ?? chunk.providerMetadata
      const ended = preparingToolInput && { ...preparingToolInput, providerMetadata }
      return { state: { ...endSpeech(state, now), preparingToolInput: ended }, skipUpdate: true }
    }
    case 'tool-call':
      return startToolCall(chunk, state, now)
    case 'tool-result':
      return finishToolCall(chunk, state, now, callbacks)
    case 'tool-error':
      return failToolCall(chunk, state, now)
    case 'file': {
      const { mediaType, base64 } = chunk.file
      // Other files leave no part behind, so text before and after a PDF runs on as one part: "A",
      // file, "B" becomes "AB".
      if (!mediaType.startsWith('image/') || !base64) return { state: dropPendingReasoning(state) }
      const storageKey = await callbacks.onFileReceived(mediaType, base64)
      return { state: { ...pushPart(state, { type: 'image', storageKey }, now), preparingToolInput: undefined } }
    }
    case 'status':
      return { state, skipUpdate: true, statusChunk: chunk }
    case 'finish-step':
      // Calls from here on belong to the next step, which keeps them apart even when the service
      // uses an id again.
      return { state: { ...dropPendingReasoning(state), stepIndex: state.stepIndex + 1 }, skipUpdate: true }
    case 'finish': {
      const { inputTokens, outputTokens, totalTokens, inputTokenDetails, outputTokenDetails } = chunk.totalUsage
      // The details are optional, so a service that does not report them leaves these two counts
      // undefined rather than zero.
      const usage = {
        inputTokens,
        outputTokens,
        totalTokens,
        reasoningTokens: outputTokenDetails?.reasoningTokens,
        cachedInputTokens: inputTokenDetails?.cacheReadTokens,
      }
      const { finishReason } = chunk
      return { state: { ...dropPendingReasoning(state), preparingToolInput: undefined, finishReason, usage } }
    }
    default:
      return { state: dropPendingReasoning(state) }
  }
}

/**
 * Blank reasoning is held back until real reasoning follows. Anything else in between discards it,
 * so " \n" followed by text leaves only the text.
 */
function dropPendingReasoning(state: StreamState): StreamState {
  return state.pendingReasoningText ? { ...state, pendingReasoningText: '' } : state
}

// Tool calls

function preparing(
  state: StreamState,
  { toolName, progress }: { toolName?: string; progress?: PreparingProgress },
): ChunkResult {
  const status: MessageStatusEntry = { type: 'preparing_tool_call', toolName, progress }
  return { state, skipUpdate: true, statusChunk: { type: 'status', status } }
}

function continueToolInput(chunk: Chunk<'tool-input-delta'>, state: StreamState, now: number): ChunkResult {
  // An input can arrive without an announced start; its first delta then opens the entry and
  // starts its clock.
  const current = state.preparingToolInput ?? {
    toolCallId: getToolInputId(chunk),
    startedAt: now,
    input: new ToolInputProgress(),
  }
  // This changes the object that the previous state holds too, so folding the same delta twice
  // would count its text twice.
  current.input.append(getToolInputDelta(chunk))
  const { toolName } = current
  const progress = current.input.getProgress(toolName, now - current.startedAt)
  const providerMetadata = current.providerMetadata ?? chunk.providerMetadata
  const next = { ...state, preparingToolInput: { ...current, providerMetadata, progress } }
  // The status goes out only when the progress differs from the last one, which spares the chat an
  // update for each small delta.
  if (!progress || isSamePreparingProgress(progress, current.progress)) return { state: next, skipUpdate: true }
  return preparing(next, { toolName, progress })
}

function startToolCall(chunk: Chunk<'tool-call'>, state: StreamState, now: number): ChunkResult {
  const { preparingToolInput: prepared } = state
  const isPrepared = prepared?.toolCallId === chunk.toolCallId
  const part = createToolCallPart(chunk, state, isPrepared ? prepared?.providerMetadata : undefined)
  // Only an input with a different, known id survives. With input 2 on its way, call 3 keeps it
  // and its status, while call 2 removes both. A guess without an id ends with whichever call
  // comes first.
  const preparingToolInput = isPrepared || !prepared?.toolCallId ? undefined : prepared
  return {
    state: { ...pushPart(state, { ...part, startTime: now }, now), preparingToolInput },
    // The input of another call may still be on its way.
    clearStatus: !preparingToolInput,
  }
}

async function finishToolCall(
  chunk: Chunk<'tool-result'>,
  state: StreamState,
  now: number,
  { onLargeToolResult }: StreamCallbacks,
): Promise<ChunkResult> {
  const { toolCallId, output, providerMetadata } = chunk
  // Without its call there is no part to hold the result, so it is dropped before anything is
  // stored for it.
  if (findToolCall(state, toolCallId) < 0) return { state: dropPendingReasoning(state) }
  const { next, metadata } = takePreparedMetadata(dropPendingReasoning(state), toolCallId)

  const image = extractToolResultImage(output)
  // The picture reference is taken out first, so only what remains is measured against the limit
  // and kept as the result.
  const stored = await storeLargeResult(toolCallId, image?.storedResult ?? output, onLargeToolResult)
  // The call is looked up again by id and not by a remembered index. Metadata it already has
  // stays; what came with the input only fills a gap.
  return {
    state: changeToolCall(next, toolCallId, part => ({
      ...finalizeToolCallDuration(part, now),
      ...stored,
      state: 'result',
      providerMetadata: part.providerMetadata ?? metadata,
      resultProviderMetadata: providerMetadata,
      resultImageStorageKey: image?.reference.storageKey,
      resultImageMediaType: image?.reference.mediaType,
    })),
  }
}

function failToolCall(chunk: Chunk<'tool-error'>, state: StreamState, now: number): ChunkResult {
  const { toolCallId, toolName, input, error, providerMetadata } = chunk
  // Has to be read before the push below, after which the call would be found in either case.
  const isKnown = findToolCall(state, toolCallId) >= 0
  const { next: prepared, metadata } = takePreparedMetadata(state, toolCallId)
  const closed = { ...prepared, contentParts: finishDurations(prepared.contentParts, now), pendingReasoningText: '' }
  // An error may come for a call that never arrived. It gets a part of its own, without a start
  // time since nobody saw it begin.
  const next = isKnown
    ? changeToolCall(closed, toolCallId, part => ({ ...part, providerMetadata: part.providerMetadata ?? metadata }))
    : pushPart(closed, createToolCallPart(chunk, state, metadata), now)
  // The part exists by now and is still in state `call`, so ReplyWriter can find it and mark it as
  // paused. Writing the error first would close a call that is only waiting.
  if (isPersistentToolCallPauseError(error)) return { state: next, persistentToolCallPause: error }

  // `ApiError('gone')` gives "API Error: gone" with code 10001. A thrown object that is no Error
  // is shown as JSON, such as {"reason":"odd"}, without a code.
  const result = {
    error: error instanceof Error ? error.message : serializeResult(error),
    errorCode: error instanceof BaseError ? error.code : undefined,
    input,
    toolName,
  }
  // For a call that was unknown, the metadata of the error has already gone into the new part as
  // `providerMetadata`, so it is not repeated as that of the result.
  return {
    state: changeToolCall(next, toolCallId, part => ({
      ...finalizeToolCallDuration(part, now),
      state: 'error',
      result,
      ...(isKnown && { resultProviderMetadata: providerMetadata }),
    })),
  }
}

function createToolCallPart(
  { toolCallId, toolName, input, providerMetadata, providerExecuted }: Chunk<'tool-call' | 'tool-error'>,
  { stepIndex }: StreamState,
  preparedMetadata: ProviderMetadata | undefined,
): MessageToolCallPart {
  // No start time is set here: `startToolCall` adds it, and a part made from an error goes
  // without.
  return {
    type: 'tool-call',
    state: 'call',
    toolCallId,
    toolName,
    args: input,
    providerMetadata: providerMetadata ?? preparedMetadata,
    ...(providerExecuted !== undefined && { providerExecuted }),
    stepIndex,
  }
}

/** What the provider attached to the input of this call; the input is no longer being written. */
function takePreparedMetadata(state: StreamState, toolCallId: string) {
  const { preparingToolInput: prepared } = state
  // An input that belongs to another call stays untouched, as it may still be being written.
  if (prepared?.toolCallId !== toolCallId) return { next: state, metadata: undefined }
  return { next: { ...state, preparingToolInput: undefined }, metadata: prepared.providerMetadata }
}

/** Services that number their calls anew in each step use an id again: the latest call is meant. */
function findToolCall({ contentParts }: StreamState, toolCallId: string): number {
  return contentParts.findLastIndex(part => part.type === 'tool-call' && part.toolCallId === toolCallId)
}

function changeToolCall(
  state: StreamState,
  toolCallId: string,
  change: (part: MessageToolCallPart) => MessageToolCallPart,
): StreamState {
  const index = findToolCall(state, toolCallId)
  const part = state.contentParts[index]
  // An unknown id gives index -1 and no part, so the same state comes back. Otherwise `with`
  // copies the array, and earlier states keep their parts.
  return part?.type === 'tool-call' ? { ...state, contentParts: state.contentParts.with(index, change(part)) } : state
}

/** The whole result, or the key of its full text and a preview. */
async function storeLargeResult(
  toolCallId: string,
  result: unknown,
  store: StreamCallbacks['onLargeToolResult'],
): Promise<Pick<MessageToolCallPart, 'result' | 'resultStorageKey'>> {
  // Length is measured on the serialized text, but a result within the limit keeps its original
  // form. 30,000 characters stay whole; 30,001 are stored apart and leave a preview of 1,500,
  // which is a string even if the result was an object.
  const text = store ? serializeResult(result) : ''
  if (!store || text.length <= TOOL_RESULT_SIZE_LIMIT) return { result }
  try {
    return { resultStorageKey: await store(toolCallId, text), result: cutText(text, TOOL_RESULT_PREVIEW_LENGTH) }
  } catch {
    return { result } // The reply keeps the whole result instead.
  }
}

function serializeResult(result: unknown): string {
  if (typeof result === 'string') return result
  try {
    // `JSON.stringify` gives undefined for undefined or a function, hence the empty string. It
    // throws on circular values and BigInts, which then fall back to `String`.
    return JSON.stringify(result) ?? ''
  } catch {
    return String(result)
  }
}
