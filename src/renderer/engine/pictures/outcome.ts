// What a record says once its pictures are made, or are not.
import { BaseError } from '../../../shared/errors/errors'
import type { ImageGeneration } from '../../../shared/session/image-generation'
import type { ImageTask } from '../../models/hosted/image-tasks'

type Outcome = Pick<ImageGeneration, 'status' | 'error' | 'errorCode' | 'errorItemUuid'>

export const NO_ERROR = { error: undefined, errorCode: undefined, errorItemUuid: undefined }

const countWanted = ({ imageGenerateNum = 1 }: Pick<ImageGeneration, 'imageGenerateNum'>) => imageGenerateNum

export const countMissing = (record: ImageGeneration) =>
  Math.max(0, countWanted(record) - record.generatedImages.length)

export function getErrorRecordUpdate(error: unknown): Outcome {
  return {
    status: 'error',
    error: error instanceof Error ? error.message : String(error),
    errorCode: error instanceof BaseError ? error.code : undefined,
    errorItemUuid: undefined,
  }
}

/** A service may give fewer than it was asked for. Only where it says that one has failed, or gives none, something is wrong. */
export function getTaskOutcome({ items }: ImageTask, record: ImageGeneration): Outcome {
  const failed = items.find(({ status }) => status === 'failed')
  const count = record.generatedImages.length
  if (count > 0 && (!failed || countMissing(record) === 0)) return { status: 'done', ...NO_ERROR }
  return {
    status: 'error',
    error: failed?.error_message || describeMissing(count),
    errorCode: failed?.error_code,
    errorItemUuid: failed?.uuid,
  }
}

/** A model of people's own gives all, or something is wrong. */
export function getPaintedOutcome(record: ImageGeneration): Outcome {
  if (countMissing(record) === 0) return { status: 'done', ...NO_ERROR }
  return { status: 'error', ...NO_ERROR, error: describeMissing(record.generatedImages.length) }
}

const describeMissing = (count: number) =>
  count > 0 ? 'Some images failed to generate' : 'All images failed to generate'
