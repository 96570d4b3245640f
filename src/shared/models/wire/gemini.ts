import { ApiError, MidStreamApiError } from '../../errors/errors'
import { getSseEventData, watchFrames, withBody } from '../event-frames'

/** The models that answer with pictures. */
export function isGeminiImageModel(modelId: string): boolean {
  return modelId.includes('gemini') && modelId.includes('image')
}

/** "auto" leaves the choice to the model. */
export function buildGeminiImageConfig(aspectRatio: string | undefined): { aspectRatio: string } | undefined {
  return !aspectRatio || aspectRatio === 'auto' ? undefined : { aspectRatio }
}

export function maybeWrapGeminiErrorResponse(url: string | URL | Request, response: Response): Response {
  if (!response.body || !shouldWrapGeminiErrorStream(url, response)) return response
  return withBody(response, wrapGeminiStreamDetectingError(response.body))
}

export function shouldWrapGeminiErrorStream(url: string | URL | Request, response: Response): boolean {
  const address = url instanceof Request ? url.url : String(url)
  const contentType = response.headers.get('content-type') ?? ''
  return (
    response.ok &&
    address.includes(':streamGenerateContent') &&
    (contentType.includes('text/event-stream') || contentType.includes('application/json'))
  )
}

/** A failure can come as data of a successful answer, which the SDK would skip: here it fails the stream. */
export function wrapGeminiStreamDetectingError(body: ReadableStream<Uint8Array>): ReadableStream<Uint8Array> {
  let dataPassed = false
  return watchFrames(body, frame => {
    const data = getSseEventData(frame)
    const text = (data ?? frame).trim()
    const error = readError(text)
    if (error) {
      const message = typeof error.message === 'string' && error.message ? error.message : UNKNOWN_ERROR
      const status = typeof error.code === 'number' ? error.code : 503
      throw dataPassed ? new MidStreamApiError(message, text, status) : new ApiError(message, text, status)
    }
    dataPassed ||= data !== undefined
    return undefined
  })
}

const UNKNOWN_ERROR = 'Upstream Google Generative AI stream error'

function readError(text: string): { message?: unknown; code?: unknown } | undefined {
  // Answers can hold whole pictures: most of them need no second parsing.
  if (!text.includes('"error"')) return undefined
  try {
    const error = JSON.parse(text)?.error
    return typeof error === 'object' && error !== null ? error : undefined
  } catch {
    // The SDK decides about text that is no JSON.
    return undefined
  }
}
