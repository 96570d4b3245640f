import type { ImageGeneration } from '../../../../../shared/session/image-generation'
import type { AcceptedImageTask } from '../../../../core/agent-texts/image-task'
import { useCurrentGeneratingId } from '../../../../engine/pictures/current-generation'
import { useImageGenerationRecord } from '../../../../engine/pictures/picture-records'
import type { PlainTextKey } from '../../../../locales/text-keys'
import type { Translate } from '../../../../locales/translate'

/** How pictures stand that a model has asked for. "Resumable" ones are made by a service while nobody asks it for them. */
export type ImageTaskState = 'running' | 'resumable' | 'interrupted' | 'failed' | 'done' | 'gone'

interface Known {
  /** Null when there is none, nothing while it is being read. */
  record: Pick<ImageGeneration, 'status' | 'taskId'> | null | undefined
  /** The program is having them made. */
  isCurrent: boolean
}

export function getImageTaskState({ record, isCurrent }: Known): ImageTaskState {
  if (record === undefined) return 'running'
  if (record === null) return 'gone'
  if (record.status === 'done') return 'done'
  if (record.status === 'error') return 'failed'
  if (isCurrent) return 'running'
  return record.taskId ? 'resumable' : 'interrupted'
}

export function useImageTask({ recordId }: AcceptedImageTask) {
  const { data, isError } = useImageGenerationRecord(recordId)
  const record = isError ? null : data
  const isCurrent = useCurrentGeneratingId() === recordId
  return { record, state: getImageTaskState({ record, isCurrent }) }
}

const texts = {
  running: 'Generating image',
  resumable: 'Waiting to resume image generation',
  interrupted: 'Image generation interrupted',
  failed: 'Image generation failed',
  done: 'Image generated',
  gone: 'File no longer available',
} as const satisfies Record<ImageTaskState, PlainTextKey>

export const describeImageTask = (state: ImageTaskState, t: Translate): string => t(texts[state])
