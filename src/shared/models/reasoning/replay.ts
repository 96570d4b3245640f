// Which earlier reasoning a model must see again.
import type { Message, MessageContentPart } from '../../session/message'
import { pickPersistableProviderMetadata } from '../../session/provider-metadata'
import { type ReasoningModel, usesBedrockConverseProtocol, usesOpenAICompatibleReasoningHistory } from './api-style'
import { isDeepSeekThinkingModel, isKimiModel } from './model-families'
import { canSendClaudeThinkingDisabled } from './provider-options'

export interface ReasoningReplayPolicy {
  preserveReasoning: 'all-turns' | false
  /** Only reasoning that carries its provider's signature is accepted. */
  signedReasoningOnly: boolean
}

export function resolveReasoningReplayPolicy(
  provider: string | undefined,
  model: ReasoningModel | undefined,
): ReasoningReplayPolicy {
  if (model?.apiStyle === 'anthropic' && !usesBedrockConverseProtocol(provider)) {
    return { preserveReasoning: 'all-turns', signedReasoningOnly: true }
  }
  return {
    preserveReasoning: shouldPreserveDeepSeekReasoning(provider, model) && 'all-turns',
    signedReasoningOnly: false,
  }
}

/** Kimi models, too, refuse a conversation whose tool calls come without the thoughts that led to them. */
export function shouldPreserveDeepSeekReasoning(
  provider: string | undefined,
  model: ReasoningModel | undefined,
): boolean {
  if (provider === 'deepseek') return true
  const wantsThoughts = isDeepSeekThinkingModel(model) || isKimiModel(model?.modelId)
  return wantsThoughts && usesOpenAICompatibleReasoningHistory(provider, model)
}

/**
 * A turn that goes on after tool calls must begin with signed thinking, as long as thinking is on.
 * Where the signature is missing, thinking has to be turned off for the rest of the turn.
 */
export function shouldDisableClaudeThinkingForUnsignedResume(
  lastMessage: Pick<Message, 'role' | 'contentParts'> | undefined,
  signedReasoningOnly: boolean,
  modelId: string | undefined,
): boolean {
  return (
    signedReasoningOnly &&
    canSendClaudeThinkingDisabled(modelId) &&
    lastMessage?.role === 'assistant' &&
    lastMessage.contentParts.some(isWireVisibleToolCall) &&
    !turnStartsWithSignedThinking(lastMessage.contentParts)
  )
}

/** Calls that still run or wait for the user are not sent. */
export function isWireVisibleToolCall(part: MessageContentPart): boolean {
  return part.type === 'tool-call' && part.state !== 'call' && part.state !== 'paused'
}

export function turnStartsWithSignedThinking(parts: readonly MessageContentPart[]): boolean {
  for (const part of parts) {
    if (part.type === 'reasoning' && pickPersistableProviderMetadata(part.providerMetadata)?.anthropic) return true
    if (part.type === 'text' && part.text && !part.protocolOnly) return false
    if (part.type === 'image' || isWireVisibleToolCall(part)) return false
  }
  return false
}
