import { AIProviderNoImplementedPaintError, ApiError, BaseError, NetworkError, OCRError } from '../../errors/errors'
import { ParlaneAIAPIError } from '../../errors/hosted-service-errors'

const EXPECTED = [ApiError, NetworkError, ParlaneAIAPIError, AIProviderNoImplementedPaintError]

/** Failures of services and settings rather than of this program: they are shown, not reported as crashes. */
export function isExpectedGenerationError(error: unknown): boolean {
  if (error instanceof OCRError) return error.cause instanceof BaseError
  // The SDK's own error is known by its name: the page asks this at its start, without the SDK.
  if (error instanceof Error && error.name === 'AI_APICallError') return true
  return EXPECTED.some(expected => error instanceof expected)
}
