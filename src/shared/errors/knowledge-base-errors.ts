import { addresses } from '../addresses'
import { getErrorMessage, getErrorStatusCode } from './error-status'
import { isHostedServiceErrorName, ParlaneAIAPIError } from './hosted-service-errors'

/** Bytes. */
export const KNOWLEDGE_BASE_MAX_FILE_SIZE = 50 * 1024 * 1024
export const KNOWLEDGE_BASE_MAX_FILE_SIZE_LABEL = '50 MB'
export const KNOWLEDGE_BASE_MAX_PARSED_CONTENT_SIZE = 20 * 1024 * 1024
export const KNOWLEDGE_BASE_MAX_PARSED_CONTENT_SIZE_LABEL = '20 MB'
/** Stored as a file's error; the screen knows it and has a text for it. */
export const KNOWLEDGE_BASE_PARSED_CONTENT_TOO_LARGE_ERROR = 'knowledge_base_parsed_content_too_large'

export const describeMissingKnowledgeBase = (id: number) => `Knowledge base ${id} not found`

/** The reranking service is out of order for a while: the search goes on without it, and nobody need hear of it. */
export function isExpectedKnowledgeBaseRerankError(error: unknown): boolean {
  const message = getErrorMessage(error).toLowerCase()
  return (
    getErrorStatusCode(error) === 400 &&
    (message.includes('ai_provider_error') || message.includes('temporarily unavailable'))
  )
}

const FILE_STATE_MESSAGES = new Set([
  'invalid file id',
  'file not found',
  'only failed files can be retried',
  'only processing files can be paused',
  'only paused files can be resumed',
])

/** The file had moved on before the user's click arrived. */
export function isExpectedKnowledgeBaseFileStateError(error: unknown): boolean {
  return FILE_STATE_MESSAGES.has(getErrorMessage(error).toLowerCase())
}

/** What is stored as the error of a failed file: a known code name, else the best text that the message holds. */
export function normalizeKnowledgeBaseFileError(message: string): string {
  if (isHostedServiceErrorName(message)) return message
  const { code, detail, title } = readServiceError(message)
  if (typeof code === 'string' && isHostedServiceErrorName(code)) {
    return ParlaneAIAPIError.codeNameMap[code].i18nKey.replace('{{support_email}}', addresses.supportEmail)
  }
  return [detail, title].find(isText) ?? message
}

function isText(value: unknown): value is string {
  return typeof value === 'string' && value !== ''
}

/** The `error` record of the JSON that a message ends with or consists of. */
function readServiceError(message: string): { code?: unknown; detail?: unknown; title?: unknown } {
  try {
    const answer = JSON.parse(message.slice(message.indexOf('{'), message.lastIndexOf('}') + 1))
    return answer?.error ?? {}
  } catch {
    return {} // A message without JSON says all there is.
  }
}
