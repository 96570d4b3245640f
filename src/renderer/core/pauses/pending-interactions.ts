// The decisions that a conversation waits for.
import type { Message, ToolCallPauseReason } from '../../../shared/session/message'
import { type ApprovalPauseReason, isApprovalPauseReason } from './approvals'
import { getToolCallParts } from './tool-call-parts'

export type PendingPauseInteraction =
  | {
      kind: 'approval'
      messageId: string
      toolCallId: string
      pauseReason: ApprovalPauseReason
      /** What the tool is to be called with. */
      args: unknown
    }
  | { kind: 'tool_call_limit'; messageId: string; toolCallId: string; maxToolCalls: number }

export function getPauseReason(interaction: PendingPauseInteraction): ToolCallPauseReason {
  if (interaction.kind === 'approval') return interaction.pauseReason
  return { type: 'tool_call_limit', maxToolCalls: interaction.maxToolCalls }
}

const pendingInteractionsCache = new WeakMap<readonly Message[], readonly PendingPauseInteraction[]>()

/** In the order of the conversation; the same list gives the same result. */
export function listPendingPauseInteractions(messages: readonly Message[]): readonly PendingPauseInteraction[] {
  const known = pendingInteractionsCache.get(messages)
  if (known) return known
  const interactions = messages.flatMap(listInteractions)
  pendingInteractionsCache.set(messages, interactions)
  return interactions
}

export function hasPendingPauseInteraction(messages: readonly Message[]): boolean {
  return listPendingPauseInteractions(messages).length > 0
}

/** One decision settles all calls that stopped at the limit, so only the first of them is listed. */
function listInteractions(message: Message): PendingPauseInteraction[] {
  const interactions: PendingPauseInteraction[] = []
  for (const { state, toolCallId, pauseReason, args } of getToolCallParts(message)) {
    if (state !== 'paused') continue
    if (isApprovalPauseReason(pauseReason)) {
      interactions.push({ kind: 'approval', messageId: message.id, toolCallId, pauseReason, args })
    } else if (pauseReason && !interactions.some(({ kind }) => kind === 'tool_call_limit')) {
      const { maxToolCalls } = pauseReason
      interactions.push({ kind: 'tool_call_limit', messageId: message.id, toolCallId, maxToolCalls })
    }
  }
  return interactions
}
