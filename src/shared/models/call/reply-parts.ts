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

export interface ReplyState {
  readonly parts: MessageContentPart[]
  /** Where the parts stand that the next piece of text or reasoning continues. */
  readonly text?: number
  readonly reasoning?: number
  /** Blank reasoning that came before any reasoning part; it is dropped unless real reasoning follows. */
  readonly pendingReasoning: string
}

export const EMPTY_REPLY: ReplyState = { parts: [], pendingReasoning: '' }

export function processStreamChunk(state: ReplyState, chunk: ChatStreamPart, now: number): ReplyState {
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
      return { ...state, parts: processToolResult(state.parts, chunk), pendingReasoning: '' }
    case 'tool-error':
      return { ...state, parts: processToolError(closeReasoning(state, now), chunk), pendingReasoning: '' }
    default:
      return state.pendingReasoning ? { ...state, pendingReasoning: '' } : state
  }
}

/** Adds a part that ends the text and the reasoning before it. */
export function pushPart(state: ReplyState, part: MessageContentPart, now: number): ReplyState {
  return { parts: [...closeReasoning(state, now), part], pendingReasoning: '' }
}

/** Gives every reasoning part that still runs its duration. */
export function finishDurations(parts: MessageContentPart[], now: number): MessageContentPart[] {
  return parts.map(part => (part.type === 'reasoning' ? finishDuration(part, now) : part))
}

function appendText(state: ReplyState, text: string, now: number): ReplyState {
  const parts = closeReasoning(state, now)
  const current = state.text === undefined ? undefined : parts[state.text]
  if (state.text === undefined || current?.type !== 'text') {
    return { parts: [...parts, { type: 'text', text }], text: parts.length, pendingReasoning: '' }
  }
  const longer = { ...current, text: current.text + text }
  return { parts: parts.with(state.text, longer), text: state.text, pendingReasoning: '' }
}

function startReasoning(state: ReplyState, metadata: ProviderMetadata | undefined, now: number): ReplyState {
  const parts = closeReasoning(state, now)
  // Without anything to keep, the first piece of text starts the part.
  if (!metadata) return { parts, text: state.text, pendingReasoning: '' }
  return pushReasoning(parts, '', metadata, now)
}

function appendReasoning(
  state: ReplyState,
  text: string,
  metadata: ProviderMetadata | undefined,
  now: number,
): ReplyState {
  const { parts, reasoning } = state
  const current = reasoning === undefined ? undefined : parts[reasoning]
  if (reasoning !== undefined && current?.type === 'reasoning') {
    const longer = withMetadata({ ...current, text: current.text + text }, metadata)
    return { parts: parts.with(reasoning, longer), reasoning, pendingReasoning: '' }
  }
  const soFar = state.pendingReasoning + text
  return text.trim() || metadata ? pushReasoning(parts, soFar, metadata, now) : { ...state, pendingReasoning: soFar }
}

function endReasoning(state: ReplyState, metadata: ProviderMetadata | undefined, now: number): ReplyState {
  const started =
    metadata && state.reasoning === undefined
      ? pushReasoning(state.parts, state.pendingReasoning, undefined, now)
      : state
  const { parts, reasoning } = started
  const current = reasoning === undefined ? undefined : parts[reasoning]
  if (reasoning === undefined || current?.type !== 'reasoning') return { parts, text: state.text, pendingReasoning: '' }
  let ended = finishDuration(withMetadata(current, metadata), now)
  if (!ended.text.trim() && ended.providerMetadata) ended = { ...ended, protocolOnly: true }
  return { parts: parts.with(reasoning, ended), text: state.text, pendingReasoning: '' }
}

function pushReasoning(
  parts: MessageContentPart[],
  text: string,
  metadata: ProviderMetadata | undefined,
  now: number,
): ReplyState {
  const part = withMetadata({ type: 'reasoning', text, startTime: now }, metadata)
  return { parts: [...parts, part], reasoning: parts.length, pendingReasoning: '' }
}

function withMetadata(part: MessageReasoningPart, metadata: ProviderMetadata | undefined): MessageReasoningPart {
  if (!metadata) return part
  return { ...part, providerMetadata: mergeProviderMetadata(part.providerMetadata, metadata) }
}

function closeReasoning({ parts, reasoning }: ReplyState, now: number): MessageContentPart[] {
  const current = reasoning === undefined ? undefined : parts[reasoning]
  if (reasoning === undefined || current?.type !== 'reasoning') return parts
  return parts.with(reasoning, finishDuration(current, now))
}

/** A duration once set stays, also one of 0. */
function finishDuration(part: MessageReasoningPart, now: number): MessageReasoningPart {
  if (part.startTime === undefined || part.duration !== undefined) return part
  return { ...part, duration: now - part.startTime }
}

// Tools

function toolCallPart(call: TypedToolCall<ToolSet> | TypedToolError<ToolSet>): MessageToolCallPart {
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
  return part?.type === 'tool-call' ? parts.with(index, { ...part, ...outcome }) : parts
}

const describeError = ({ name, message, stack }: Error) => ({ name, message, stack })

const errorCode = (error: unknown) => (error instanceof BaseError && error.code ? { errorCode: error.code } : {})
