// What goes wrong with files that are to be attached. People are told by the code.
import { KNOWN_LOCAL_PARSER_ERROR_CODES } from '../files/local-parser'

/** This device is full. */
export const FILE_STORAGE_QUOTA_EXCEEDED_ERROR = 'file_storage_quota_exceeded'
/** Anything that nobody expected. */
export const FILE_PREPROCESS_FAILED_ERROR = 'file_preprocess_failed'
/** There is no text in the file. */
export const EMPTY_ATTACHMENT_CONTENT_ERROR = 'empty_attachment_content'
export const LOCAL_PARSER_FAILED_ERROR = 'local_parser_failed'
export const PARLANE_AI_PARSER_FAILED_ERROR = 'parlane_ai_parser_failed'
export const PARSER_SIGN_IN_REQUIRED_ERROR = 'parser_sign_in_required'
export const DOCUMENT_PARSER_NOT_CONFIGURED_ERROR = 'document_parser_not_configured'
export const MINERU_API_TOKEN_REQUIRED_ERROR = 'mineru_api_token_required'
/** MinerU, that is: it refused the token or the file, or could not be reached. */
export const THIRD_PARTY_PARSER_FAILED_ERROR = 'third_party_parser_failed'

/** People can do something about these, so that nobody else need hear of them. */
export const EXPECTED_FILE_PREPROCESS_ERROR_CODES: ReadonlySet<string> = new Set([
  ...KNOWN_LOCAL_PARSER_ERROR_CODES,
  PARLANE_AI_PARSER_FAILED_ERROR,
  PARSER_SIGN_IN_REQUIRED_ERROR,
  DOCUMENT_PARSER_NOT_CONFIGURED_ERROR,
  MINERU_API_TOKEN_REQUIRED_ERROR,
  THIRD_PARTY_PARSER_FAILED_ERROR,
])

export class FilePreprocessFailure extends Error {
  override readonly name = 'FilePreprocessFailure'

  constructor(
    readonly code: string,
    readonly stage: 'parse' | 'local_parse',
    readonly originalError?: unknown,
  ) {
    super(code)
  }
}

export function normalizeFilePreprocessFailure(error: unknown): FilePreprocessFailure {
  if (error instanceof FilePreprocessFailure) return error
  const code = isStorageQuotaError(error) ? FILE_STORAGE_QUOTA_EXCEEDED_ERROR : FILE_PREPROCESS_FAILED_ERROR
  return new FilePreprocessFailure(code, 'parse', error)
}

/** Each place that stores something has its own words for a full disk. */
const STORAGE_FULL =
  /quota.{0,20}exceed|storage.{0,20}full|database or disk is full|not enough.{0,20}(space|storage)|no space left|ENOSPC/i

export function isStorageQuotaError(error: unknown): boolean {
  if (!(error instanceof Error)) return STORAGE_FULL.test(String(error))
  return error.name === 'QuotaExceededError' || STORAGE_FULL.test(error.message)
}
