// What a model is answered when it has asked for pictures: they are being made, and it will hear of them.
import { z } from 'zod'
import { lenient } from '../../../shared/lenient'
import type { MessageContentPart } from '../../../shared/session/message'
import type { ToolName } from '../tools/tools'

const AcceptedImageTaskSchema = z.object({
  ok: z.literal(true),
  command: z.literal('image generate'),
  accepted: z.literal(true),
  background: z.literal(true),
  status: z.literal('pending'),
  recordId: z.string(),
  /** Milliseconds since the epoch. */
  startedAt: z.number(),
  wait: z.object({
    mode: z.literal('callback'),
    managedBy: z.literal('parlane'),
    modelShouldPoll: z.literal(false),
    pollIntervalMs: lenient(z.number()),
  }),
})
export type AcceptedImageTask = z.infer<typeof AcceptedImageTaskSchema>

/** Nothing for all other results. */
export const getAcceptedImageBackgroundTaskResult = (result: unknown): AcceptedImageTask | undefined =>
  AcceptedImageTaskSchema.safeParse(result).data

export const PARLANE_CLI = 'parlane_cli' satisfies ToolName

/** Cheap for all other parts: screens ask with each piece of a growing reply. */
export const getImageTask = (part: MessageContentPart): AcceptedImageTask | undefined =>
  part.type === 'tool-call' && part.toolName === PARLANE_CLI && part.state === 'result'
    ? getAcceptedImageBackgroundTaskResult(part.result)
    : undefined
