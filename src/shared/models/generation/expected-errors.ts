import { APICallError } from '@ai-sdk/provider'
import { AIProviderNoImplementedPaintError, ApiError, BaseError, NetworkError, OCRError } from '../../errors/errors'
import { ParlaneAIAPIError } from '../../errors/hosted-service-errors'

const EXPECTED = [ApiError, NetworkError, ParlaneAIAPIError, AIProviderNoImplementedPaintError]

/** Failures of services and settings rather than of this program: they are shown, not reported as crashes. */
export function isExpectedGenerationError(error: unknown): boolean {
  if (error instanceof OCRError) return error.cause instanceof BaseError
  return APICallError.isInstance(error) || EXPECTED.some(expected => error instanceof expected)
}
