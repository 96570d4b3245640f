// Errors that reach the user. They are told apart by `name` once they have crossed a process, and the build shortens
// class names, so each name is a literal.

export class BaseError extends Error {
  override name = 'BaseError'
  /** Stored on the failed message; the chat chooses its explanation by it. */
  code = 1
  requestId?: string

  constructor(message: string, options: { requestId?: string; cause?: unknown } = {}) {
    super(message, 'cause' in options ? { cause: options.cause } : undefined)
    this.requestId = options.requestId
  }
}

export class ApiError extends BaseError {
  override name = 'ApiError'
  override code = 10001
  responseBody: string | undefined
  statusCode: number | undefined

  constructor(message: string, responseBody?: string, statusCode?: number, requestId?: string) {
    super(`API Error: ${message}`, { requestId })
    this.responseBody = responseBody
    this.statusCode = statusCode
  }
}

/** The answer had begun to arrive, so the request must not be sent again. */
export class MidStreamApiError extends ApiError {
  override name = 'MidStreamApiError'
}

export class NetworkError extends BaseError {
  override name = 'NetworkError'
  override code = 10002
  /** The origin of the failed request. */
  host: string

  constructor(
    message: string,
    host: string,
    /** Nothing of the request has left this machine. Without this it may have arrived. */
    readonly isUnsent = false,
  ) {
    super(`Network Error: ${message}`)
    this.host = host
  }
}

export class AIProviderNoImplementedPaintError extends BaseError {
  override name = 'AIProviderNoImplementedPaintError'
  override code = 10003

  constructor(providerName: string) {
    super(`Current AI Provider ${providerName} Does Not Support Painting`)
  }
}

/** The reply names a tool that the chat has no more. */
export class ToolUnavailableError extends BaseError {
  override name = 'ToolUnavailableError'
  override code = 10007

  constructor(toolName: string) {
    super(`Tool "${toolName}" is not available`)
  }
}

export class OCRError extends BaseError {
  override name = 'OCRError'
  override code = 10006
  ocrProvider: string
  override cause: Error

  constructor(ocrProvider: string, cause: Error) {
    super(`OCR Error (${ocrProvider}): ${cause.message}`)
    this.ocrProvider = ocrProvider
    this.cause = cause
  }
}
