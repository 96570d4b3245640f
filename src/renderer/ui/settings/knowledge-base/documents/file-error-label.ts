/*
 * Turns the error stored with a file into a translated sentence, from the most specific case to
 * the most general. Errors with a sentence of their own return early, known codes go through the
 * shared messages, and the rest is normalized and translated as free text.
 */
import { isStorageQuotaError } from '../../../../../shared/errors/file-preprocess-errors'
import { isHostedServiceErrorName } from '../../../../../shared/errors/hosted-service-errors'
import {
  KNOWLEDGE_BASE_MAX_PARSED_CONTENT_SIZE_LABEL,
  KNOWLEDGE_BASE_PARSED_CONTENT_TOO_LARGE_ERROR,
  normalizeKnowledgeBaseFileError,
} from '../../../../../shared/errors/knowledge-base-errors'
import { KNOWN_LOCAL_PARSER_ERROR_CODES } from '../../../../../shared/files/local-parser'
import type { Translate } from '../../../../locales/translate'
import { getTranslatedErrorMessage } from '../../../render/error-notices/attachment-failures'

/** Why a file could not be taken in: a sentence for people, out of what is stored with the file. */
export function getKnowledgeBaseFileErrorLabel(error: string | null, t: Translate): string {
  // Covers an empty string as well as null.
  if (!error) return t('Processing failed')
  if (error === KNOWLEDGE_BASE_PARSED_CONTENT_TOO_LARGE_ERROR) {
    const limit = KNOWLEDGE_BASE_MAX_PARSED_CONTENT_SIZE_LABEL
    return t('Parsed document content must be {{limit}} or smaller.', { limit })
  }
  if (isStorageQuotaError(error)) {
    return t(
      'Storage is full. Delete some old conversations or large attachments, or free up device space, then try again.',
    )
  }
  const isCode = KNOWN_LOCAL_PARSER_ERROR_CODES.has(error) || isHostedServiceErrorName(error)
  // Stays undefined for free text such as 'connect ECONNREFUSED', and a code without a message may
  // give undefined too. Both then fall through to the normalized text.
  const text = isCode ? getTranslatedErrorMessage(error, t) : undefined
  return text ?? t.any(normalizeKnowledgeBaseFileError(error))
}
