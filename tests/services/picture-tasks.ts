// Pictures that the hosted service makes one after the other while it is asked how far it is. Also for tests in a page.
import type { OtherAnswer } from './model-service'
import { asList, asText, type RequestBody } from './wire-formats/wire-format'

const PATH = '/api/images/async_generations'

interface PictureTask {
  id: string
  orderedAt: number
  prompt: string
  quantity: number
  aspectRatio?: string
  /** What it was to go by. */
  references: string[]
}

export interface PictureTasks {
  /** All that people would pay for. */
  ordered: PictureTask[]
  /** Milliseconds for each picture. */
  pace: number
  /** Whether an answer gets lost on its way. What was ordered is made all the same. */
  losesAnswer: () => boolean
  /** Nothing for other paths. The pictures themselves lie below "/made/". */
  answer(path: string, body: RequestBody): OtherAnswer | undefined
}

/** The last picture fails where the prompt has the word "fail". */
export function createPictureTasks(getOrigin: () => string): PictureTasks {
  const tasks: PictureTasks = {
    ordered: [],
    pace: 1500,
    losesAnswer: () => false,
    answer(path, body) {
      if (!path.startsWith(PATH)) return undefined
      const task = path === PATH ? order(body) : tasks.ordered.find(({ id }) => path === `${PATH}/${id}`)
      if (tasks.losesAnswer()) return { isLost: true, body: null }
      return task ? { body: describe(task) } : { status: 404, body: { error: { code: 'task_not_found' } } }
    },
  }

  function order(body: RequestBody): PictureTask {
    const task = {
      id: crypto.randomUUID(),
      orderedAt: Date.now(),
      prompt: asText(body.prompt),
      quantity: Number(body.quantity),
      aspectRatio: asText(body.aspect_ratio) || undefined,
      references: asList(body.images).map(({ image_url }) => asText(image_url)),
    }
    tasks.ordered.push(task)
    return task
  }

  function describe({ id, orderedAt, prompt, quantity }: PictureTask) {
    const count = Math.min(quantity, Math.floor((Date.now() - orderedAt) / tasks.pace))
    const items = Array.from({ length: quantity }, (_, index) => {
      const item = { uuid: `${id}-${index}`, created_at: new Date(orderedAt).toISOString() }
      if (index >= count) return { ...item, status: index === count ? 'processing' : 'pending' }
      if (index === quantity - 1 && /\bfail\b/i.test(prompt)) {
        return { ...item, status: 'failed', error_code: 'image_generation_failed', error_message: 'The brush broke' }
      }
      const url = `${getOrigin()}/made/${id}-${index}.png`
      return { ...item, status: 'completed', image_url: url, thumbnail_url: `${url}?small` }
    })
    return { task_id: id, is_finished: count === quantity, items }
  }

  return tasks
}
