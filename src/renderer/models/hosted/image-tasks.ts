// Pictures that the hosted service paints while people do something else.
import { delay } from 'es-toolkit'
import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { lenient } from '../../../shared/lenient'
import { askHostedService } from './hosted-requests'

export const IMAGE_GENERATION_POLL_INTERVAL_MS = 2000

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

export function submitImageGeneration(request: ImageGenerationRequest, serviceKey: string): Promise<ImageTask> {
  return askHostedService(tasks(), ImageTaskSchema, { body: request, headers: bearer(serviceKey) })
}

export function pollImageTask(taskId: string, serviceKey: string, signal?: AbortSignal): Promise<ImageTask> {
  const request = { method: 'GET', headers: bearer(serviceKey), signal } as const
  return askHostedService(`${tasks()}/${encodeURIComponent(taskId)}`, ImageTaskSchema, request)
}

interface PollOptions {
  signal?: AbortSignal
  /** Told of each answer, the last one included. */
  onPoll?: (task: ImageTask) => void
}

/** Resolves when every picture is done or has failed. Nobody but the signal ends the wait. */
export async function pollTaskUntilComplete(
  taskId: string,
  serviceKey: string,
  { signal, onPoll }: PollOptions = {},
): Promise<ImageTask> {
  for (;;) {
    if (signal?.aborted) throw new DOMException('Polling aborted', 'AbortError')
    const task = await pollImageTask(taskId, serviceKey, signal)
    onPoll?.(task)
    if (task.is_finished) return task
    await delay(IMAGE_GENERATION_POLL_INTERVAL_MS, { signal }).catch(() => {}) // The signal is looked at above.
  }
}
