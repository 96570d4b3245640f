// From the error that stopped a tool to the reason that is stored with its call.
import { z } from 'zod'
import { lenient } from '../../../shared/lenient'
import {
  AppActionApprovalDetailsSchema,
  type MessageToolCallPart,
  type ToolCallPauseReason,
} from '../../../shared/session/message'
import { getToolTraits } from '../tools/tools'

export type ApprovalPauseReason = Exclude<ToolCallPauseReason, { type: 'tool_call_limit' }>

export interface ToolCallPause {
  toolCallId: string
  pauseReason: ToolCallPauseReason
}

/** The pause that an error asks for, or null for any other value. */
export function getToolCallPause(error: unknown): ToolCallPause | null {
  return PauseErrorSchema.safeParse(error).data ?? null
}

export function isApprovalPauseReason(reason: ToolCallPauseReason | undefined): reason is ApprovalPauseReason {
  return reason !== undefined && APPROVAL_TYPES.has(reason.type)
}

/** What the usage statistics call an approval; only these kinds are counted. */
export function getApprovalTrackingTarget(part: MessageToolCallPart): 'user_exec' | 'file_write' | 'file_edit' | null {
  if (part.pauseReason?.type === 'user_exec_approval') return 'user_exec'
  if (part.pauseReason?.type !== 'file_mutation_approval') return null
  return getToolTraits(part.toolName).approval ?? null
}

const APPROVAL_TYPES: ReadonlySet<string> = new Set<ApprovalPauseReason['type']>([
  'user_exec_approval',
  'command_escalation_approval',
  'file_mutation_approval',
  'app_action_approval',
])

const FileMutationStatsSchema = z.object({
  mode: z.enum(['write', 'edit']),
  edits: lenient(z.number()),
  addedLines: z.number(),
  removedLines: z.number(),
})

/** The errors come from anywhere, often as plain copies. A wrong value where none is needed counts as absent. */
const PauseErrorSchema = z.discriminatedUnion('name', [
  z
    .object({ name: z.literal('ToolCallLimitPausedError'), toolCallId: z.string(), maxToolCalls: z.number() })
    .transform(({ name, ...fields }) => describePause('tool_call_limit', fields)),
  z
    .object({
      name: z.literal('UserExecApprovalPausedError'),
      toolCallId: z.string(),
      command: z.string(),
      explanation: lenient(z.string()),
      explanationError: lenient(z.boolean()),
      workdir: lenient(z.string()),
    })
    .transform(({ name, ...fields }) => describePause('user_exec_approval', fields)),
  z
    .object({
      name: z.literal('CommandEscalationApprovalPausedError'),
      toolCallId: z.string(),
      command: z.string(),
      retryOf: z.string(),
      justification: z.string(),
      workdir: z.string(),
    })
    .transform(({ name, ...fields }) => describePause('command_escalation_approval', fields)),
  z
    .object({
      name: z.literal('FileMutationApprovalPausedError'),
      toolCallId: z.string(),
      title: z.string(),
      preview: z.string(),
      stats: lenient(FileMutationStatsSchema),
    })
    .transform(({ name, ...fields }) => describePause('file_mutation_approval', fields)),
  z
    .object({
      name: z.literal('AppActionApprovalPausedError'),
      toolCallId: z.string(),
      action: z.string(),
      title: z.string(),
      preview: z.string(),
      details: lenient(AppActionApprovalDetailsSchema),
    })
    .transform(({ name, ...fields }) => describePause('app_action_approval', fields)),
])

function describePause<Type extends ToolCallPauseReason['type'], Fields extends { toolCallId: string }>(
  type: Type,
  { toolCallId, ...fields }: Fields,
) {
  return { toolCallId, pauseReason: { type, ...fields } }
}
