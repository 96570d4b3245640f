// Pictures that the hosted service paints while people do something else.
import { delay } from 'es-toolkit'
import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { ApiError } from '../../../shared/errors/errors'
import { lenient } from '../../../shared/lenient'
import { mayHelpToAskAgain } from '../../../shared/models/hosted-service'
import { askHostedService, orderFromHostedService } from './hosted-requests'

export const IMAGE_GENERATION_POLL_INTERVAL_MS = 2000

/** In a row: several minutes, and more when the service takes its time to fail. Hours of sleep don't count. */
const MOST_FAILURES = 120

export interface ImageGenerationRequest {
  model: string
  prompt: string
  response_format: 'b64_json'
  style: string
  aspect_ratio?: string
  quantity: number
  /** Pictures to go by: addresses or data URLs. */
  images?: { image_url: string }[]
}

const text = lenient(z.string())
const ImageTaskSchema = z.object({
  task_id: z.string(),
  is_finished: z.boolean(),
  items: z.array(
    z.object({
      uuid: z.string(),
      status: z.enum(['pending', 'processing', 'completed', 'failed']),
      created_at: z.string(),
      image_url: text,
      thumbnail_url: text,
      generated_at: text,
      error_code: text,
      error_message: text,
    }),
  ),
})
export type ImageTask = z.infer<typeof ImageTaskSchema>

const tasks = () => `${addresses.apiOrigin}/api/images/async_generations`
const bearer = (serviceKey: string) => ({ Authorization: `Bearer ${serviceKey}` })

/** Without its id a task is lost. Whatever else the service says of it can be asked for later. */
const OrderedTaskSchema = ImageTaskSchema.pick({ task_id: true })

/** Every call is paid for. */
export function submitImageGeneration(
  request: ImageGenerationRequest,
  serviceKey: string,
): Promise<Pick<ImageTask, 'task_id'>> {
  return orderFromHostedService(tasks(), OrderedTaskSchema, { body: request, headers: bearer(serviceKey) })
}

function pollImageTask(taskId: string, serviceKey: string, signal?: AbortSignal): Promise<ImageTask> {
  const request = { method: 'GET', headers: bearer(serviceKey), signal, retry: 0 } as const
  return askHostedService(`${tasks()}/${encodeURIComponent(taskId)}`, ImageTaskSchema, request)
}

interface PollOptions {
  signal?: AbortSignal
  /** Told of each answer, the last one included. */
  onPoll?: (task: ImageTask) => void
}

/**
 * Resolves when every picture is done or has failed. Nobody but the signal ends the wait while the service answers; it is
 * asked for some minutes more when it doesn't, since the pictures are paid for.
 */
export async function pollTaskUntilComplete(
  taskId: string,
  serviceKey: string,
  { signal, onPoll }: PollOptions = {},
): Promise<ImageTask> {
  for (let failures = 0; ; ) {
    if (signal?.aborted) throw new DOMException('Polling aborted', 'AbortError')
    const task = await pollImageTask(taskId, serviceKey, signal).catch(error => {
      if (signal?.aborted || isRefusal(error) || ++failures === MOST_FAILURES) throw error
    })
    if (task) {
      failures = 0
      onPoll?.(task)
      if (task.is_finished) return task
    }
    await delay(IMAGE_GENERATION_POLL_INTERVAL_MS, { signal }).catch(() => {}) // The signal is looked at above.
  }
}

const isRefusal = (error: unknown) =>
  error instanceof ApiError && error.statusCode !== undefined && !mayHelpToAskAgain(error.statusCode)

/** It was never accepted, or has been so long ago that nothing is left of it. */
export const isUnknownTask = (error: unknown) =>
  error instanceof ApiError && (error.statusCode === 404 || error.statusCode === 410)

/** What is ready of a task, in order. */
export function getCompletedImages({ items }: ImageTask): { imageUrls: string[]; thumbnailUrls: string[] } {
  const ready = items.flatMap(({ status, image_url: url, thumbnail_url: thumbnail }) =>
    status === 'completed' && url ? { url, thumbnail: thumbnail || url } : [],
  )
  return { imageUrls: ready.map(({ url }) => url), thumbnailUrls: ready.map(({ thumbnail }) => thumbnail) }
}
