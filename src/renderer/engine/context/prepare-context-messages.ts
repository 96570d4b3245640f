// From the stored messages of a conversation to those that fit into a model's context.
import type { Message } from '../../../shared/session/message'
import { applyToolCleanup, type ToolCleanupMode } from './clean-tool-results'
import { type ContextSelection, selectContextMessages } from './select-context'

export interface ContextPreparation extends ContextSelection {
  /** A function is asked with the selected messages. */
  toolCleanupMode?: ToolCleanupMode | ((selected: Message[]) => ToolCleanupMode)
  /** So many of the latest rounds keep their tool results. */
  keepToolCallRounds?: number
  /** These messages keep theirs too. */
  preserveToolCallMessageIds?: readonly string[]
}

export function prepareContextMessages(messages: readonly Message[], options: ContextPreparation = {}): Message[] {
  const { toolCleanupMode = 'none', keepToolCallRounds, preserveToolCallMessageIds } = options
  const selected = selectContextMessages(messages, options)
  const mode = typeof toolCleanupMode === 'function' ? toolCleanupMode(selected) : toolCleanupMode
  return applyToolCleanup(selected, mode, keepToolCallRounds, preserveToolCallMessageIds)
}
