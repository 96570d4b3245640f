// From the error that stopped a tool to the reason that is stored with its call.
import { z } from 'zod'
import { lenient } from '../../../shared/lenient'
import { getPauseType } from '../../../shared/models/generation/pause-errors'
import {
  FileMutationApprovalStatsSchema,
  type ToolCallPauseReason,
  ToolCallPauseReasonSchema,
} from '../../../shared/session/message'

export interface ToolCallPause {
  toolCallId: string
  pauseReason: ToolCallPauseReason
}

/** The pause that an error asks for, or null for any other value. The errors come from anywhere, often as plain copies. */
export function getToolCallPause(error: unknown): ToolCallPause | null {
  const type = getPauseType(error)
  const thrown = ThrownSchema.safeParse(error).data
  const pauseReason = ToolCallPauseReasonSchema.safeParse({ ...thrown, type }).data
  return thrown && pauseReason ? { toolCallId: thrown.toolCallId, pauseReason } : null
}

/** Of a stored change whose kind is unknown people still see the figures; a new one has a kind, or no figures. */
const ThrownSchema = z.looseObject({
  toolCallId: z.string(),
  stats: lenient(FileMutationApprovalStatsSchema.extend({ mode: z.enum(['write', 'edit']) })),
})
