// Tells the chat that has asked for pictures what came of them, so that its model can go on.
import type { ImageGeneration } from '../../../shared/session/image-generation'
import type { MessageBackgroundTask } from '../../../shared/session/message'
import { queueBackgroundTaskNotification } from '../follow-ups/background-notifications'
import { resumeGeneration } from './make-pictures'

/** The tool call that pictures were asked for in. */
export interface FollowUpTarget {
  sessionId: string
  toolCallId: string
}

/** In characters: errors of services can quote whole pages. */
const LONGEST_ERROR = 500

/** Whoever resumes the pictures: the chat that has asked for them hears of it. */
function getFollowUpTarget({ source }: ImageGeneration, fallback?: FollowUpTarget): FollowUpTarget | undefined {
  return source?.type === 'parlane_cli' ? { sessionId: source.sessionId, toolCallId: source.toolCallId } : fallback
}

export async function resumeImageGenerationWithFollowUp(
  recordId: string,
  target?: FollowUpTarget,
): Promise<ImageGeneration | null> {
  const record = await resumeGeneration(recordId)
  if (record) queueImageTaskCompletion(record, target)
  return record
}

/** Says nothing of pictures that are still being made. `startedAt` is in milliseconds since the epoch. */
export function queueImageTaskCompletion(
  record: ImageGeneration,
  fallback?: FollowUpTarget,
  startedAt = record.createdAt,
): void {
  const { id, status, error, generatedImages } = record
  const target = getFollowUpTarget(record, fallback)
  if (!target || (status !== 'done' && status !== 'error')) return
  const summary =
    status === 'done'
      ? `${generatedImages.length} image(s) generated. Parlane already displays them to the user at the original tool call, so do not show the images again: no markdown images and no image links. Reply with a brief confirmation. Run "parlane image status ${id}" only if the user asks for details.`
      : `Image generation failed: ${(error || 'Unknown error').slice(0, LONGEST_ERROR)}`
  notify(target, {
    id: `image-generation:${id}:${status}`,
    recordId: id,
    isDone: status === 'done',
    startedAt,
    summary,
  })
}

export function queueImageTaskCompletionError(
  recordId: string,
  startedAt: number,
  target: FollowUpTarget,
  error: unknown,
): void {
  const message = error instanceof Error ? error.message : String(error)
  const summary = `Unable to read image generation result: ${message.slice(0, LONGEST_ERROR)}`
  notify(target, { id: `image-generation:${recordId}:completion-error`, recordId, isDone: false, startedAt, summary })
}

function notify(
  { sessionId, toolCallId }: FollowUpTarget,
  { isDone, ...task }: Pick<MessageBackgroundTask, 'id' | 'recordId' | 'startedAt' | 'summary'> & { isDone: boolean },
): void {
  const finishedAt = Date.now()
  queueBackgroundTaskNotification(sessionId, toolCallId, {
    ...task,
    type: 'image_generation',
    status: isDone ? 'completed' : 'failed',
    finishedAt,
    elapsedMs: Math.max(0, finishedAt - task.startedAt),
  })
}
