// What the bar has to know of the decisions that wait: which one is which, and how many of a run are done.
import type { Session } from '../../../../../shared/session/session'
import { getApproval } from '../../../../core/pauses/approvals'
import type { PendingPauseInteraction } from '../../../../core/pauses/pending-interactions'

export type PauseAction = 'approve' | 'deny' | 'continue' | 'stop'

export function isPositivePauseAction(action: PauseAction): boolean {
  return action === 'approve' || action === 'continue'
}

export function getPauseInteractionKey(interaction: PendingPauseInteraction): string {
  const { kind, messageId, toolCallId } = interaction
  return JSON.stringify([messageId, toolCallId, kind === 'approval' ? interaction.pauseReason.type : kind])
}

/** Where a command would run. */
export function getPauseInteractionWorkdir(interaction: PendingPauseInteraction): string | undefined {
  if (interaction.kind !== 'approval') return undefined
  return getApproval(interaction.pauseReason).describe(interaction.pauseReason).workdir
}

/** Another branch, or another beginning, is another conversation: its decisions are counted anew. */
export function getConversationKey({ id, messages, messageForksHash }: Session): string {
  const positions = Object.entries(messageForksHash ?? {}).map(([messageId, { position }]) => [messageId, position])
  return JSON.stringify([messages[0]?.id ?? id, positions])
}

/** Decisions that wait one after the other. */
export interface Wave {
  total: number
  done: number
  pending: readonly string[]
}

export const NO_WAVE: Wave = { total: 0, done: 0, pending: [] }

/** The same wave when nothing has come or gone. */
export function advanceWave(wave: Wave, pending: readonly string[]): Wave {
  if (pending.length === 0) return NO_WAVE
  const settled = wave.pending.filter(key => !pending.includes(key)).length
  const added = pending.filter(key => !wave.pending.includes(key)).length
  if (settled === 0 && added === 0) return wave
  return { total: wave.total + added, done: wave.done + settled, pending }
}
