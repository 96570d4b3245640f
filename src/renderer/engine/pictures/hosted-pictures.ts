// Pictures of the hosted service. It goes on while the program is closed, and gives addresses.
import { ModelProviderEnum } from '../../../shared/providers/provider-records'
import type { ImageGeneration } from '../../../shared/session/image-generation'
import {
  getCompletedImages,
  type ImageTask,
  pollTaskUntilComplete,
  submitImageGeneration,
} from '../../models/hosted/image-tasks'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { keepPageFor } from '../../platform/work-under-way'
import { confirmOrder, countMissing, getTaskOutcome } from './outcome'
import { updateRecord } from './picture-records'
import { readReferences } from './references'
import { trackPictures } from './track-pictures'

const log = getLogger('image-generation-actions')

export const shouldUseAsyncPath = (provider: string) => provider === ModelProviderEnum.ParlaneAI

export function requireHostedCredential(): string {
  const { serviceKey } = rendererApplication.settings.getSettings()
  if (!serviceKey) throw new Error('Please log in to ParlaneAI first')
  return serviceKey
}

export async function orderHostedPictures(
  record: ImageGeneration,
  signal: AbortSignal,
): Promise<ImageGeneration | null> {
  const serviceKey = requireHostedCredential()
  const { id, model, prompt, dalleStyle = 'vivid', aspectRatio, generatedImages } = record
  // From here on the last order counts no more: its pictures are there.
  const change = { status: 'generating', taskId: undefined, earlierImageCount: generatedImages.length } as const
  if (!(await updateRecord(id, change))) return null
  const references = await readReferences(record.referenceImages)
  signal.throwIfAborted()
  trackPictures(record)
  // People may cancel meanwhile, or close the window. What they have ordered is stored all the same, so that they can have it.
  const ordered = await keepPageFor(
    confirmOrder(
      submitImageGeneration(
        {
          model: model.modelId,
          prompt,
          response_format: 'b64_json',
          style: dalleStyle,
          aspect_ratio: aspectRatio,
          quantity: countMissing(record),
          images: references.length ? references.map(image_url => ({ image_url })) : undefined,
        },
        serviceKey,
      ),
    ).then(({ task_id: taskId }) => updateRecord(id, { taskId })),
  )
  return ordered && followHostedTask(ordered, signal)
}

/** Until the service has made all that it can. */
export async function followHostedTask(record: ImageGeneration, signal: AbortSignal): Promise<ImageGeneration | null> {
  const { id, taskId = '', earlierImageCount = 0 } = record
  const addPictures = (task: ImageTask) => (stored: ImageGeneration) => {
    const { generatedImages, generatedImageThumbnails = generatedImages } = stored
    const { imageUrls, thumbnailUrls } = getCompletedImages(task)
    return {
      generatedImages: [...generatedImages.slice(0, earlierImageCount), ...imageUrls],
      generatedImageThumbnails: [...generatedImageThumbnails.slice(0, earlierImageCount), ...thumbnailUrls],
    }
  }
  let shown = 0
  const task = await pollTaskUntilComplete(taskId, requireHostedCredential(), {
    signal,
    onPoll(task) {
      const count = getCompletedImages(task).imageUrls.length
      if (count <= shown || task.is_finished) return
      shown = count
      // It may have to wait for the disk, and must not undo what has been stored meanwhile.
      const change = (stored: ImageGeneration) => (stored.status === 'generating' ? addPictures(task)(stored) : {})
      updateRecord(id, change).catch(error => log.warn('Progress could not be stored:', error))
    },
  })
  for (const { uuid, status, error_message } of task.items) {
    if (status === 'failed') log.warn(`Image ${uuid} failed:`, error_message)
  }
  return updateRecord(id, stored => {
    const pictures = addPictures(task)(stored)
    return { ...pictures, ...getTaskOutcome(task, { ...stored, ...pictures }) }
  })
}
