// What a record says once its pictures are made, or are not.
import { ApiError, BaseError, NetworkError } from '../../../shared/errors/errors'
import { isHtmlResponse, parseJsonOrEmpty } from '../../../shared/models/call/error-bodies'
import { extractStreamErrorMessage } from '../../../shared/models/call/error-message'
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
    error: describe(error),
    errorCode: error instanceof BaseError ? error.code : undefined,
    errorItemUuid: undefined,
  }
}

/** With the service's own words, which tell what can be done. */
function describe(error: unknown): string {
  const message = extractStreamErrorMessage(error)
  const body = error instanceof ApiError ? error.responseBody : undefined
  if (!body || isHtmlResponse(body)) return message
  const said = parseJsonOrEmpty(body)
  return `${message}\n${Object.keys(said).length ? extractStreamErrorMessage(said) : body}`
}

/** People should know before they order once more. */
export async function confirmOrder<Answer>(order: Promise<Answer>): Promise<Answer> {
  try {
    return await order
  } catch (error) {
    if (!mayHaveArrived(error)) throw error
    throw new BaseError(UNCONFIRMED, { cause: error })
  }
}

/** A gateway that gives up waiting can't tell what the service behind it has done. Services say themselves why they fail. */
function mayHaveArrived(error: unknown): boolean {
  if (error instanceof NetworkError) return !error.isUnsent
  if (!(error instanceof ApiError)) return false
  const { statusCode = 0, responseBody = '' } = error
  return statusCode === 504 || (statusCode >= 500 && Object.keys(parseJsonOrEmpty(responseBody)).length === 0)
}

const UNCONFIRMED =
  'The connection was lost before the service confirmed your order. If you try again, you may pay for it twice.'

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
