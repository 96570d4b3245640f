// Folds the parts of a streamed reply into the content parts of a message.
import type { ToolSet, TypedToolCall, TypedToolError, TypedToolResult } from 'ai'
import { BaseError } from '../../errors/errors'
import type { MessageContentPart, MessageReasoningPart, MessageToolCallPart } from '../../session/message'
import {
  mergeProviderMetadata,
  type ProviderMetadata,
  pickPersistableProviderMetadata,
} from '../../session/provider-metadata'
import type { ChatStreamPart } from './model-call'

/**
 * A state is replaced, not altered: each step that changes something builds a new list. The two
 * indexes point into contentParts, so parts may be replaced in place or added at the end, but
 * removing one or inserting one further up would make them point at the wrong part.
 */
export interface ReplyState {
  readonly contentParts: MessageContentPart[]
  /** Where the parts stand that the next piece of text or reasoning continues. */
  readonly currentTextPart: number | undefined
  readonly currentReasoningPart: number | undefined
  /** Blank reasoning that came before any reasoning part; it is dropped unless real reasoning follows. */
  readonly pendingReasoningText: string
}

/**
 * Spread first and then overridden, so that a step names only what stays current and everything
 * else is reset.
 */
const NOTHING_CURRENT = { currentTextPart: undefined, currentReasoningPart: undefined, pendingReasoningText: '' }

export const EMPTY_REPLY: ReplyState = { ...NOTHING_CURRENT, contentParts: [] }

/** Whoever keeps more than this of a reply has it given back as it was. */
export function processStreamChunk<State extends ReplyState>(state: State, chunk: ChatStreamPart, now: number): State {
  const next = foldChunk(state, chunk, now)
  // What foldChunk returns may lack the additional fields of State, so it is laid over the old
  // state. When the chunk changed nothing, the caller gets the very same object back.
  return next === state ? state : { ...state, ...next }
}

/** Adds a part that ends the text and the reasoning before it. */
export function pushPart<State extends ReplyState>(state: State, part: MessageContentPart, now: number): State {
  return { ...state, ...NOTHING_CURRENT, contentParts: [...closeReasoning(state, now), part] }
}

/** What follows belongs neither to the text nor to the reasoning before it. */
export function endSpeech<State extends ReplyState>(state: State, now: number): State {
  // Unlike pushPart this adds nothing, and it closes every reasoning part that still runs, not
  // just the current one.
  return { ...state, ...NOTHING_CURRENT, contentParts: finishDurations(state.contentParts, now) }
}

/** Gives every reasoning part that still runs its duration. */
export function finishDurations(parts: MessageContentPart[], now: number): MessageContentPart[] {
  return parts.map(part => (part.type === 'reasoning' ? finishDuration(part, now) : part))
}

function foldChunk(state: ReplyState, chunk: ChatStreamPart, now: number): ReplyState {
  switch (chunk.type) {
    case 'text-delta':
      return appendText(state, chunk.text, now)
    case 'reasoning-start':
      return startReasoning(state, pickPersistableProviderMetadata(chunk.providerMetadata), now)
    case 'reasoning-delta':
      return appendReasoning(state, chunk.text, pickPersistableProviderMetadata(chunk.providerMetadata), now)
    case 'reasoning-end':
      return endReasoning(state, pickPersistableProviderMetadata(chunk.providerMetadata), now)
    case 'tool-call':
      return pushPart(state, toolCallPart(chunk), now)
    case 'tool-result':
      // The indexes stay, because a result only replaces a part that is already in the list. A
      // late result between "a" and "b" therefore doesn't split the text "ab".
      return { ...state, contentParts: processToolResult(state.contentParts, chunk), pendingReasoningText: '' }
    case 'tool-error':
      return { ...state, contentParts: processToolError(closeReasoning(state, now), chunk), pendingReasoningText: '' }
    default:
      // A chunk of another kind drops blank reasoning that waits. With none waiting the same state
      // goes back, which processStreamChunk recognizes by identity.
      return state.pendingReasoningText ? { ...state, pendingReasoningText: '' } : state
  }
}

function appendText(state: ReplyState, text: string, now: number): ReplyState {
  // Closing replaces a part and leaves the length alone, so currentTextPart still fits and
  // parts.length is the index of a part added next.
  const parts = closeReasoning(state, now)
  const { currentTextPart } = state
  const current = currentTextPart === undefined ? undefined : parts[currentTextPart]
  if (currentTextPart === undefined || current?.type !== 'text') {
    return { ...NOTHING_CURRENT, contentParts: [...parts, { type: 'text', text }], currentTextPart: parts.length }
  }
  const longer = { ...current, text: current.text + text }
  return { ...NOTHING_CURRENT, contentParts: parts.with(currentTextPart, longer), currentTextPart }
}

function startReasoning(state: ReplyState, metadata: ProviderMetadata | undefined, now: number): ReplyState {
  // Reasoning that still runs gets its duration here, even if no end was sent for it.
  const contentParts = closeReasoning(state, now)
  // Without anything to keep, the first piece of text starts the part.
  if (!metadata) return { ...NOTHING_CURRENT, contentParts, currentTextPart: state.currentTextPart }
  // The part starts with empty text so that the metadata has a place; the pieces that follow are
  // added to it.
  return pushReasoning(contentParts, '', metadata, now)
}

function appendReasoning(
  state: ReplyState,
  text: string,
  metadata: ProviderMetadata | undefined,
  now: number,
): ReplyState {
  const { contentParts, currentReasoningPart } = state
  const current = currentReasoningPart === undefined ? undefined : contentParts[currentReasoningPart]
  if (currentReasoningPart !== undefined && current?.type === 'reasoning') {
    const longer = withMetadata({ ...current, text: current.text + text }, metadata)
    return { ...NOTHING_CURRENT, contentParts: contentParts.with(currentReasoningPart, longer), currentReasoningPart }
  }
  // Blank pieces are put in front once a word comes: "\n", " " and "well" become "\n well".
  // Metadata starts the part even without a word, as it would be lost otherwise. The start time is
  // that of the piece that starts the part, not of the blank ones.
  const soFar = state.pendingReasoningText + text
  if (text.trim() || metadata) return pushReasoning(contentParts, soFar, metadata, now)
  // Only the waiting text changes here, so a current text part stays current and is continued if
  // no real reasoning follows.
  return { ...state, pendingReasoningText: soFar }
}

function endReasoning(state: ReplyState, metadata: ProviderMetadata | undefined, now: number): ReplyState {
  // Metadata that comes with the end needs a part to hold it, so one is made if none runs. It is
  // passed as undefined here because it is merged in below for both cases.
  const started =
    metadata && state.currentReasoningPart === undefined
      ? pushReasoning(state.contentParts, state.pendingReasoningText, undefined, now)
      : state
  const { contentParts, currentReasoningPart } = started
  // Read from the old state, because pushReasoning resets it. Text after a part made here thus
  // continues the text part before it.
  const { currentTextPart } = state
  const current = currentReasoningPart === undefined ? undefined : contentParts[currentReasoningPart]
  if (currentReasoningPart === undefined || current?.type !== 'reasoning') {
    return { ...NOTHING_CURRENT, contentParts, currentTextPart }
  }
  let ended = finishDuration(withMetadata(current, metadata), now)
  // Marks a part without words that exists just for its metadata, whether that came at the start,
  // with a piece or at the end.
  if (!ended.text.trim() && ended.providerMetadata) ended = { ...ended, protocolOnly: true }
  return { ...NOTHING_CURRENT, contentParts: contentParts.with(currentReasoningPart, ended), currentTextPart }
}

function pushReasoning(
  parts: MessageContentPart[],
  text: string,
  metadata: ProviderMetadata | undefined,
  now: number,
): ReplyState {
  const part = withMetadata({ type: 'reasoning', text, startTime: now }, metadata)
  // The length before adding is the index of the new part: behind two parts it stands at 2.
  return { ...NOTHING_CURRENT, contentParts: [...parts, part], currentReasoningPart: parts.length }
}

function withMetadata(part: MessageReasoningPart, metadata: ProviderMetadata | undefined): MessageReasoningPart {
  // Without metadata the part stays as it is and gets no empty providerMetadata field.
  if (!metadata) return part
  return { ...part, providerMetadata: mergeProviderMetadata(part.providerMetadata, metadata) }
}

function closeReasoning({ contentParts, currentReasoningPart }: ReplyState, now: number): MessageContentPart[] {
  const current = currentReasoningPart === undefined ? undefined : contentParts[currentReasoningPart]
  // With no reasoning running the same list is returned, not a copy, so callers must not change it
  // in place.
  if (currentReasoningPart === undefined || current?.type !== 'reasoning') return contentParts
  return contentParts.with(currentReasoningPart, finishDuration(current, now))
}

/** A duration once set stays, also one of 0. */
function finishDuration(part: MessageReasoningPart, now: number): MessageReasoningPart {
  // Without a start time there is nothing to count from, and the part stays without a duration.
  if (part.startTime === undefined || part.duration !== undefined) return part
  return { ...part, duration: now - part.startTime }
}

// Tools

function toolCallPart(call: TypedToolCall<ToolSet> | TypedToolError<ToolSet>): MessageToolCallPart {
  // Also takes a tool error, which carries the same fields; processToolError uses that to make up
  // for a call that was never seen.
  const { toolCallId, toolName, input, providerMetadata, providerExecuted } = call
  return { type: 'tool-call', state: 'call', toolCallId, toolName, args: input, providerMetadata, providerExecuted }
}

/** A tool may also return an error instead of throwing it. */
function processToolResult(parts: MessageContentPart[], result: TypedToolResult<ToolSet>): MessageContentPart[] {
  const { output, toolCallId, providerMetadata } = result
  const outcome =
    output instanceof Error
      ? { state: 'error' as const, result: describeError(output) }
      : { state: 'result' as const, result: output }
  return updateToolCall(parts, toolCallId, { ...outcome, resultProviderMetadata: providerMetadata })
}

function processToolError(parts: MessageContentPart[], failure: TypedToolError<ToolSet>): MessageContentPart[] {
  const { error, toolCallId, toolName, input, providerMetadata } = failure
  // A tool can fail without a call part in the list. The call is then added first, so that
  // updateToolCall finds it and turns it into an error. Its metadata already went into that new
  // part, which is why resultProviderMetadata stays undefined in this case.
  const isKnown = parts.some(part => part.type === 'tool-call' && part.toolCallId === toolCallId)
  return updateToolCall(isKnown ? parts : [...parts, toolCallPart(failure)], toolCallId, {
    state: 'error',
    result: {
      error: error instanceof Error ? { ...describeError(error), ...errorCode(error) } : error,
      ...errorCode(error),
      input,
      toolName,
    },
    resultProviderMetadata: isKnown ? providerMetadata : undefined,
  })
}

/** Some services number their calls anew in each step: the latest call of that id is meant. */
function updateToolCall(
  parts: MessageContentPart[],
  toolCallId: string,
  outcome: Pick<MessageToolCallPart, 'state' | 'result' | 'resultProviderMetadata'>,
): MessageContentPart[] {
  const index = parts.findLastIndex(part => part.type === 'tool-call' && part.toolCallId === toolCallId)
  const part = parts[index]
  // For an unknown id the index is -1 and the part undefined: the list goes back unchanged and the
  // outcome is dropped.
  return part?.type === 'tool-call' ? parts.with(index, { ...part, ...outcome }) : parts
}

/**
 * The message and stack of an Error are not enumerable, so a spread or JSON.stringify would lose
 * them; copied into a plain object they are kept.
 */
const describeError = ({ name, message, stack }: Error) => ({ name, message, stack })

/**
 * Gives an empty object if there is no code or the code is 0, so that spreading it adds no
 * errorCode field.
 */
const errorCode = (error: unknown) => (error instanceof BaseError && error.code ? { errorCode: error.code } : {})
